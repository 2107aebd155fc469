import { type Path, pathOf, placeAt, select, selectedRange } from "./places";

type Snapshot = { tree: Node; caret: readonly [start: Path, end: Path] | null };

/**
 * What a change was. Letters typed one after another are one step, so are those deleted, and a text
 * that is taken away here and put in there.
 */
export type ChangeKind = "typing" | "deleting" | "dragging" | "other";

const maxSteps = 100;
const pauseMs = 1000;

/**
 * The way back. The platform's own knows nothing of chips, formats and pasted text that are put in
 * by script, so the input keeps copies of its tree.
 */
export class UndoHistory {
  readonly #region: HTMLElement;
  #past: Snapshot[] = [];
  #future: Snapshot[] = [];
  #last: { kind: ChangeKind; at: number } | null = null;

  constructor(region: HTMLElement) {
    this.#region = region;
  }

  /** Call before every change. */
  remember(kind: ChangeKind): void {
    const now = performance.now();
    const isSameStep =
      kind !== "other" && this.#last?.kind === kind && now - this.#last.at < pauseMs;
    this.#last = { kind, at: now };
    if (isSameStep) return;
    this.#past.push(this.#copy());
    if (this.#past.length > maxSteps) this.#past.shift();
    this.#future = [];
  }

  /** What follows is a step of its own. */
  endStep(): void {
    this.#last = null;
  }

  forget(): void {
    this.#past = [];
    this.#future = [];
    this.#last = null;
  }

  /** False when there is nothing to undo. */
  undo(): boolean {
    return this.#restore(this.#past, this.#future);
  }

  redo(): boolean {
    return this.#restore(this.#future, this.#past);
  }

  #restore(from: Snapshot[], to: Snapshot[]): boolean {
    const snapshot = from.pop();
    if (!snapshot) return false;
    to.push(this.#copy());
    this.#last = null;
    this.#region.replaceChildren(...snapshot.tree.childNodes);
    if (snapshot.caret) {
      const [start, end] = snapshot.caret;
      const range = document.createRange();
      range.setStart(...placeAt(this.#region, start));
      range.setEnd(...placeAt(this.#region, end));
      select(range);
    }
    return true;
  }

  #copy(): Snapshot {
    const region = this.#region;
    const range = selectedRange(region);
    const caret =
      range &&
      ([
        pathOf(region, range.startContainer, range.startOffset),
        pathOf(region, range.endContainer, range.endOffset),
      ] as const);
    return { tree: region.cloneNode(true), caret };
  }
}
