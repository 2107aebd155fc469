import { clamp } from "@/lib/clamp";
import { ValueStore } from "@/lib/store/value-store";
import type { SavedPosition } from "@/shell/navigation/scroll-positions";
import { startOfDay } from "@/text/dates";
import { animateScroll } from "./animate-scroll";
import { LIST_WINDOW_METRICS } from "./window";

/** A row that must not move, and how far below the top of the list it stands. */
type Anchor = { readonly row: HTMLElement; readonly top: number };

const maxAnchors = 4;
/** After a turn of the wheel the page still moves for a moment. */
const momentumMs = 150;
const holdsRows = globalThis.CSS?.supports("overflow-anchor", "auto") ?? false;
const scrollKeys = ["ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End", " "];

/** The elements of a list that its place is measured by. */
export type ListElements = {
  readonly container: HTMLElement;
  /** Everything that scrolls. */
  readonly content: HTMLElement;
  /** The parent of the rows. */
  readonly rows: HTMLElement;
  /** As high as what floats over the upper and the lower end. */
  readonly topSpace: HTMLElement;
  readonly bottomSpace: HTMLElement;
};

/**
 * Where a list stands, and what keeps it there. The browser itself holds the reader's rows in place
 * while others change; this puts them back where it declines, as at the very top. It never writes
 * while nothing moved, since a write in flight costs the user's finger its momentum.
 */
export class ListPlace {
  /** The day of the first message in view; null where a date stands there anyway. */
  readonly stickyDate = new ValueStore<number | null>(null);
  /** The newest message is out of sight. */
  readonly isAway = new ValueStore(false);
  /** There is room for everybody to stand on the left. */
  readonly isWide = new ValueStore(false);
  /** New messages are followed: the list stands near its end, and that is the chat's. */
  follows = true;
  /** The end of the list itself is in view, and nothing newer is hidden or missing. */
  isTail = true;
  /** The user asked for the end of the chat, which has to be loaded or drawn first. */
  wantsEnd = false;
  /** By random id: what the user has sent, on its way or arrived, and hasn't left again since. */
  readonly written = new Set<string>();
  /** The list has been where it opens. */
  hasStood = false;
  /** The user moved the list since it opened. */
  wasMoved = false;
  #elements: ListElements | null = null;
  /** The list is at the very end, and stays there whatever changes its size. */
  #isGlued = true;
  /**
   * The list stood at the end until messages went missing there. Once they have come, it returns to it.
   */
  #lostEnd = false;
  #anchors: readonly Anchor[] = [];
  #distance = 0;
  #size = "";
  #isHeld = false;
  #scrollsUntil = 0;
  #stopJump: (() => void) | null = null;

  attach(elements: ListElements): () => void {
    this.#elements = elements;
    const { container, content } = elements;
    const ending = new AbortController();
    const options = { passive: true, signal: ending.signal };
    const drag = () => {
      this.#isHeld = true;
      this.#userMoves();
    };
    // A finger that only tapped moved nothing, though what it pressed may grow.
    const letGo = () => {
      if (!this.#isHeld) return;
      this.#isHeld = false;
      this.#userMoves();
    };
    container.addEventListener("scroll", () => this.#scrolled(), options);
    container.addEventListener("wheel", () => this.#userMoves(), options);
    container.addEventListener("touchmove", drag, options);
    container.addEventListener("touchend", letGo, options);
    container.addEventListener("touchcancel", letGo, options);
    container.addEventListener("pointerdown", ({ target }) => {
      // Nothing but the scroll bar lies in the container itself.
      if (target === container) this.#userMoves();
    });
    container.addEventListener("keydown", ({ key, target }) => {
      if (scrollKeys.includes(key) && target === container) this.#userMoves();
    });
    const observer = new ResizeObserver(() => this.settle());
    observer.observe(container);
    observer.observe(content);
    return () => {
      ending.abort();
      observer.disconnect();
      this.#stopJump?.();
      this.#elements = null;
    };
  }

  get isScrolling(): boolean {
    return this.#isHeld || performance.now() < this.#scrollsUntil;
  }

  /** What stands at the end changed: it is the chat's own end, or something newer is missing. */
  setTail(isTail: boolean): void {
    if (isTail === this.isTail) return;
    this.isTail = isTail;
    if (!isTail) this.#lostEnd ||= this.hasStood && this.follows;
    if (isTail && this.#lostEnd) this.toEnd();
    else this.#measure();
  }

  focus(): void {
    this.#elements?.container.focus({ preventScroll: true });
  }

  /** The elements of the items that are drawn. */
  get rows(): HTMLElement[] {
    return [...(this.#elements?.rows.children ?? [])] as HTMLElement[];
  }

  rowOf(key: string): HTMLElement | undefined {
    return this.rows.find(({ dataset }) => dataset.mlrow === key);
  }

  /** The beginning of this item is in view. */
  shows(key: string): boolean {
    const top = this.rowOf(key)?.getBoundingClientRect().top;
    const listTop = this.#elements?.container.getBoundingClientRect().top ?? 0;
    return top !== undefined && top >= listTop + this.topInset - 1;
  }

  /** The part of the page in which messages can be seen. */
  get view(): { root: HTMLElement; top: number; bottom: number } {
    const root = this.#elements?.container ?? document.body;
    return { root, top: this.topInset, bottom: this.#bottomInset };
  }

  /** Runs at once, or after the list has come to rest where the browser can't hold moving rows. */
  whenStill(work: () => void): void {
    if (holdsRows || !this.isScrolling) work();
    else if (this.#elements) setTimeout(() => this.whenStill(work), momentumMs);
  }

  /** The rows in view, to be given back to `restore` after others have changed. */
  capture(): readonly Anchor[] {
    const { container, rows } = this.#elements ?? {};
    if (!container || !rows) return [];
    const listTop = container.getBoundingClientRect().top;
    const viewTop = listTop + this.topInset;
    const children = rows.children as HTMLCollectionOf<HTMLElement>;
    const anchors: Anchor[] = [];
    const add = (row: HTMLElement | undefined) => {
      if (!row?.dataset.mldate) return;
      anchors.push({ row, top: row.getBoundingClientRect().top - listTop });
    };
    // The first row drawn may lose its sender's name when the one before it is drawn too.
    const first = Math.max(1, firstBelow(children, viewTop));
    for (let at = first; at < children.length && anchors.length < maxAnchors; at++) {
      add(children[at]);
    }
    if (anchors.length === 0) add(children[Math.min(first, children.length) - 1]);
    this.#anchors = anchors;
    return anchors;
  }

  /** Puts the reader's rows back if anything moved them. */
  restore(anchors: readonly Anchor[]): void {
    const { container } = this.#elements ?? {};
    if (!container) return;
    if (this.#stopJump === null) {
      if (this.#isGlued && !this.isScrolling) this.#writeEnd();
      else this.#putBack(container, anchors);
    }
    this.#measure();
  }

  #putBack(container: HTMLElement, anchors: readonly Anchor[]): void {
    const anchor = anchors.find(({ row }) => row.isConnected);
    if (!anchor) return;
    const listTop = container.getBoundingClientRect().top;
    const moved = anchor.row.getBoundingClientRect().top - listTop - anchor.top;
    if (Math.abs(moved) > (this.isScrolling ? 1.5 : 0.5)) container.scrollTop += moved;
  }

  /** Takes note of where the list stands, after it scrolled or something in it changed its size. */
  readonly settle = (): void => {
    // The browser's own correction may come as a scroll before the news of the new size.
    const isResized = this.#currentSize() !== this.#size;
    if (isResized && this.hasStood && !this.isScrolling) this.restore(this.#anchors);
    else this.#measure();
  };

  /** To the very end of what is drawn. It stays there while pictures and the composer find their size. */
  toEnd(): void {
    this.#stopJump?.();
    // Momentum from before would keep it from that.
    this.#scrollsUntil = 0;
    this.#lostEnd = !this.isTail;
    this.#writeEnd();
    this.#isGlued = this.isTail;
    this.#measure();
  }

  /** Puts a row so far below what floats over the top. Says how much too low it still stands. */
  placeRow(row: HTMLElement, top: number): number {
    const { container } = this.#elements ?? {};
    if (!container) return 0;
    const distance = () =>
      row.getBoundingClientRect().top - container.getBoundingClientRect().top - top;
    container.scrollTop += distance();
    this.#isGlued = false;
    this.#measure();
    return distance();
  }

  /** Brings a bubble into the middle of the view, or its beginning when it is too high. */
  jumpTo(bubble: HTMLElement): void {
    const { container } = this.#elements ?? {};
    if (!container) return;
    const marginPx = 24;
    this.written.clear();
    this.follows = false;
    this.#isGlued = false;
    this.#lostEnd = false;
    this.#scrollsUntil = 0;
    this.#animate(() => {
      const list = container.getBoundingClientRect();
      const { top, height } = bubble.getBoundingClientRect();
      const viewTop = list.top + this.topInset;
      const viewHeight = list.height - this.topInset - this.#bottomInset;
      const wanted = height < viewHeight ? viewTop + (viewHeight - height) / 2 : viewTop + marginPx;
      const { scrollTop, scrollHeight, clientHeight } = container;
      // The ends of the list are as far as it goes.
      return clamp(top - wanted, -scrollTop, scrollHeight - clientHeight - scrollTop);
    });
  }

  /** For the next time that this list is opened. */
  get position(): SavedPosition {
    const [anchor] = this.#anchors;
    return {
      dist: this.isTail ? this.#distance : Number.POSITIVE_INFINITY,
      anchorKey: anchor?.row.dataset.mlrow,
      anchorTop: anchor?.top,
    };
  }

  get topInset(): number {
    return this.#elements?.topSpace.offsetHeight ?? 0;
  }

  get #bottomInset(): number {
    return this.#elements?.bottomSpace.offsetHeight ?? 0;
  }

  #animate(measure: () => number): void {
    const { container } = this.#elements ?? {};
    if (!container) return;
    let hasEnded = false;
    const stop = animateScroll(container, measure, () => {
      hasEnded = true;
      this.#stopJump = null;
      this.#measure();
    });
    if (!hasEnded) this.#stopJump = stop;
  }

  #scrolled(): void {
    // Momentum goes on for as long as the list moves.
    if (this.isScrolling) this.#scrollsUntil = performance.now() + momentumMs;
    this.settle();
  }

  #userMoves(): void {
    this.wasMoved = true;
    this.written.clear();
    this.#lostEnd = false;
    this.#scrollsUntil = performance.now() + momentumMs;
    this.#stopJump?.();
  }

  #writeEnd(): void {
    const { container } = this.#elements ?? {};
    if (container) container.scrollTop = container.scrollHeight;
  }

  #currentSize(): string {
    const { container, content } = this.#elements ?? {};
    return `${container?.clientWidth} ${container?.clientHeight} ${content?.offsetHeight}`;
  }

  #measure(): void {
    const { container, rows } = this.#elements ?? {};
    if (!container || !rows) return;
    this.#size = this.#currentSize();
    const { scrollHeight, clientHeight, scrollTop } = container;
    this.#distance = Math.max(0, scrollHeight - clientHeight - scrollTop);
    if (this.#stopJump === null) {
      this.follows = this.isTail && this.#distance <= LIST_WINDOW_METRICS.nearEndPx;
      this.#isGlued = this.isTail && this.#distance <= 2;
    }
    this.isAway.set(!this.follows);
    this.isWide.set(container.clientWidth >= LIST_WINDOW_METRICS.wideFromPx);
    this.capture();
    const date = dateInView(rows.children, container, this.topInset);
    // The same for all messages of a day.
    this.stickyDate.set(date === null ? null : startOfDay(new Date(date)));
  }
}

/** The first of the rows that begins at this height or below it. */
function firstBelow(rows: HTMLCollection, y: number): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((rows[middle] as Element).getBoundingClientRect().top < y) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** What stands in the middle of the list, where the label of the day would cover it. */
const isCentred = (kind = ""): boolean => ["date", "service", "unread"].includes(kind);

/** The day of the first message in view, unless something stands in the way of its label. */
function dateInView(rows: HTMLCollection, container: HTMLElement, inset: number): number | null {
  const viewTop = container.getBoundingClientRect().top + inset;
  const first = Math.max(0, firstBelow(rows, viewTop) - 1);
  let date: number | null = null;
  for (let at = first; at < rows.length; at++) {
    const row = rows[at] as HTMLElement;
    const { top, bottom } = row.getBoundingClientRect();
    if (bottom <= viewTop) continue;
    const { mlkind, mldate } = row.dataset;
    const isInBand = top < viewTop + LIST_WINDOW_METRICS.stickyBandPx;
    if (isInBand && isCentred(mlkind)) return null;
    date ??= mldate ? Number(mldate) : null;
    if (date === null && mlkind === "date") return null;
    if (date !== null && !isInBand) break;
  }
  return date;
}
