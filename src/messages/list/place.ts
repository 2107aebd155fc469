import { clamp } from "@/lib/clamp";
import { ValueStore } from "@/lib/store/value-store";
import type { SavedPosition } from "@/shell/navigation/scroll-positions";
import { startOfDay } from "@/text/dates";
import { animateScroll, stopScroll } from "./animate-scroll";
import { type Anchor, anchorsInView, dateInView } from "./rows-in-view";
import { momentumMs, UserScroll } from "./user-scroll";
import { LIST_WINDOW_METRICS } from "./window";

/**
 * What a list is aiming for, one thing at a time:
 *
 * - `start`: the place where it opens, which is looked for until its messages are loaded.
 * - `stay`: to keep in view what is there: at the very end the end, elsewhere the reader's rows.
 * - `lostEnd`: the same, but it stood at the end when messages went missing there, or the user pressed
 *   End where not all of them were drawn. It goes to the end once they have come.
 * - `end`: the end of the chat. The user asked for it, and it has to be loaded or drawn first.
 * - `message`: a message that it is gliding to.
 *
 * Whatever it reaches, it stays there. It also stays where the user moves it, but an end that they
 * asked for still comes, unless it can't be loaded: it takes the place of what they look at meanwhile.
 * When other rows replace all that stood there, the list looks for its start again.
 */
type Aim = "start" | "stay" | "lostEnd" | "end" | "message";

/** The end is in view, but for what rounding leaves. */
const atEndPx = 2;
/** The browser itself keeps rows in place, also while the list is moving. */
const holdsRows = globalThis.CSS?.supports("overflow-anchor", "auto") ?? false;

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
  /** By random id: what the user has sent, on its way or arrived, and hasn't left again since. */
  readonly written = new Set<string>();
  #aim: Aim = "start";
  #opensAt: SavedPosition;
  #hasOpened = false;
  /** The last row drawn is the chat's newest: nothing newer is hidden or missing. */
  #isTail = true;
  #hasFollowed = false;
  readonly #userScroll = new UserScroll();
  #elements: ListElements | null = null;
  // As last measured.
  #anchors: readonly Anchor[] = [];
  #distance = 0;
  #size = "";

  /** With the `opensAt` of the last time. */
  constructor(opensAt: SavedPosition = { dist: 0 }) {
    this.#opensAt = opensAt;
  }

  attach(elements: ListElements): () => void {
    this.#elements = elements;
    const { container, content } = elements;
    const ending = new AbortController();
    const { signal } = ending;
    container.addEventListener("scroll", () => this.#scrolled(), { passive: true, signal });
    this.#userScroll.watch(container, signal, (key) => this.#userMoves(key));
    const observer = new ResizeObserver(() => this.settle());
    observer.observe(container);
    observer.observe(content);
    return () => {
      ending.abort();
      observer.disconnect();
      stopScroll(container);
      this.#elements = null;
    };
  }

  get aim(): Aim {
    return this.#aim;
  }

  /** The list has stood where it opens, though it may be opening anew. */
  get hasOpened(): boolean {
    return this.#hasOpened;
  }

  /** New messages are followed: the list stands near its end, and that is the chat's. */
  get follows(): boolean {
    const isNear = this.#distance <= LIST_WINDOW_METRICS.nearEndPx;
    return this.#aim !== "message" && this.#isTail && isNear;
  }

  /** New messages belong in view: they are followed, or were when some went missing at the end. */
  get wantsEnd(): boolean {
    return this.follows || this.#aim === "lostEnd";
  }

  /** They were, before the rows changed last: a high one among these leaves the end far below. */
  get hasFollowed(): boolean {
    return this.#hasFollowed;
  }

  get isScrolling(): boolean {
    return this.#userScroll.isRunning;
  }

  /** Where the list opens the next time, or when other rows replace all that stand here. */
  get opensAt(): SavedPosition {
    if (this.#aim === "start") return this.#opensAt;
    if (this.#aim === "lostEnd") return { dist: 0 };
    const [anchor] = this.#anchors;
    return {
      dist: this.#isTail ? this.#distance : Number.POSITIVE_INFINITY,
      anchorKey: anchor?.row.dataset.mlrow,
      anchorTop: anchor?.top,
    };
  }

  /** Other rows have replaced all that stood here. */
  openAnew(): void {
    if (this.#aim === "start" || this.#aim === "end") return;
    this.#opensAt = this.opensAt;
    // The message that it was gliding to has gone as well.
    if (this.#aim === "message") this.#stopMoving();
    this.#aim = "start";
  }

  /** The list stands where it opens, and all is loaded that could change that. */
  finishOpening(): void {
    this.#hasOpened = true;
    if (this.#aim === "start") this.#stay();
  }

  /** What stands at the end changed: it is the chat's own end, or something newer is missing. */
  setTail(isTail: boolean): void {
    if (isTail === this.#isTail) return;
    if (this.#aim === "stay" && this.follows) this.#aim = "lostEnd";
    this.#isTail = isTail;
    if (isTail && this.#aim === "lostEnd") this.toEnd();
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

  get topInset(): number {
    return this.#elements?.topSpace.offsetHeight ?? 0;
  }

  get #bottomInset(): number {
    return this.#elements?.bottomSpace.offsetHeight ?? 0;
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
    this.#anchors = anchorsInView(rows.children, container, this.topInset);
    return this.#anchors;
  }

  /** Keeps the end in view, or puts the reader's rows back if anything moved them. */
  restore(anchors: readonly Anchor[]): void {
    this.#hasFollowed = this.follows;
    const isAtEnd = this.#hasFollowed && this.#distance <= atEndPx;
    if (isAtEnd && !this.isScrolling) {
      this.placeAtEnd();
      return;
    }
    if (this.#aim !== "message") this.#putBack(anchors);
    this.#measure();
  }

  #putBack(anchors: readonly Anchor[]): void {
    const { container } = this.#elements ?? {};
    const anchor = anchors.find(({ row }) => row.isConnected);
    if (!container || !anchor) return;
    const listTop = container.getBoundingClientRect().top;
    const moved = anchor.row.getBoundingClientRect().top - listTop - anchor.top;
    if (Math.abs(moved) > (this.isScrolling ? 1.5 : 0.5)) container.scrollTop += moved;
  }

  /** Takes note of where the list stands, after it scrolled or something in it changed its size. */
  readonly settle = (): void => {
    // The browser's own correction may come as a scroll before the news of the new size.
    const isResized = this.#currentSize() !== this.#size;
    if (isResized && this.#aim !== "start" && !this.isScrolling) this.restore(this.#anchors);
    else this.#measure();
  };

  /** The user asked for the end of the chat, which has to be loaded or drawn first. */
  awaitEnd(): void {
    this.#stopMoving();
    this.#aim = "end";
  }

  /** It can't be loaded. */
  giveUpEnd(): void {
    if (this.#aim === "end") this.#aim = "stay";
  }

  /** To the very end of what is drawn. It stays there while pictures and the composer find their size. */
  toEnd(): void {
    this.#stopMoving();
    this.placeAtEnd();
    this.#stay();
  }

  /** Shows the end of what is drawn. */
  placeAtEnd(): void {
    const { container } = this.#elements ?? {};
    if (container) container.scrollTop = container.scrollHeight;
    this.#measure();
  }

  /** Shows a row so far below the top of the list. Says how much too low it still stands. */
  placeRow(row: HTMLElement, top: number): number {
    const { container } = this.#elements ?? {};
    if (!container) return 0;
    const distance = () =>
      row.getBoundingClientRect().top - container.getBoundingClientRect().top - top;
    container.scrollTop += distance();
    this.#measure();
    return distance();
  }

  /** Brings a bubble into the middle of the view, or its beginning when it is too high. */
  jumpTo(bubble: HTMLElement): void {
    const { container } = this.#elements ?? {};
    if (!container) return;
    const marginPx = 24;
    const measure = () => {
      const list = container.getBoundingClientRect();
      const { top, height } = bubble.getBoundingClientRect();
      const viewTop = list.top + this.topInset;
      const viewHeight = list.height - this.topInset - this.#bottomInset;
      const wanted = height < viewHeight ? viewTop + (viewHeight - height) / 2 : viewTop + marginPx;
      const { scrollTop, scrollHeight, clientHeight } = container;
      // The ends of the list are as far as it goes.
      return clamp(top - wanted, -scrollTop, scrollHeight - clientHeight - scrollTop);
    };
    this.#stopMoving();
    this.written.clear();
    this.#aim = "message";
    animateScroll(container, measure, () => {
      this.#aim = "stay";
      this.#measure();
    });
  }

  /** Neither the user's last push nor a way to a message goes on. */
  #stopMoving(): void {
    this.#userScroll.end();
    if (this.#elements) stopScroll(this.#elements.container);
  }

  /** At an end that isn't the chat's it waits for the rest. */
  #stay(): void {
    this.#aim = this.#isTail || this.#distance > atEndPx ? "stay" : "lostEnd";
  }

  #scrolled(): void {
    this.#userScroll.goOn();
    this.settle();
  }

  #userMoves(key?: string): void {
    const { container, rows } = this.#elements ?? {};
    // Nobody moves what isn't there yet.
    if (!container || !rows?.hasChildNodes()) return;
    stopScroll(container);
    this.written.clear();
    if (this.#aim !== "end") this.#aim = key === "End" && !this.#isTail ? "lostEnd" : "stay";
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
    this.isAway.set(!this.follows);
    this.isWide.set(container.clientWidth >= LIST_WINDOW_METRICS.wideFromPx);
    this.capture();
    const date = dateInView(rows.children, container, this.topInset);
    // The same for all messages of a day.
    this.stickyDate.set(date === null ? null : startOfDay(new Date(date)));
  }
}
