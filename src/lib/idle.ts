/** The user pays for what is loaded, or has a slow line: only what they ask for is worth it. */
const savesData = (): boolean =>
  (globalThis.navigator as { connection?: { saveData?: boolean } } | undefined)?.connection
    ?.saveData === true;

let isLoadingAhead = true;

/** What the page has is soon of no use any more. */
export function loadNothingAhead(): void {
  isLoadingAhead = false;
}

/**
 * Loads something ahead of its use, when the page has had nothing to do for a while. The start of the
 * app is over by then. Gives the function that ends the wait.
 */
export function loadWhenIdle(load: () => void, afterMs: number): () => void {
  if (savesData()) return () => {};
  const loadNow = () => isLoadingAhead && load();
  let idle = 0;
  const timer = setTimeout(() => {
    // Some browsers don't tell when they have nothing to do.
    if (typeof requestIdleCallback === "function") idle = requestIdleCallback(loadNow);
    else loadNow();
  }, afterMs);
  return () => {
    clearTimeout(timer);
    if (idle) cancelIdleCallback(idle);
  };
}

/** Resolves when the page has nothing more urgent to do, and after a second at the latest. */
export const untilIdle = (): Promise<void> =>
  new Promise((resolve) => {
    if (typeof requestIdleCallback !== "function") setTimeout(resolve);
    else requestIdleCallback(() => resolve(), { timeout: 1000 });
  });

const doneAtOnce = 20;

/** Does many small things, in the order in which they came, when the page has nothing more urgent to do. */
export class IdleQueue {
  #waiting: (() => void)[] = [];
  #isPlanned = false;

  /** When so many wait, they are done at once. */
  constructor(private readonly most: number) {}

  add(work: () => void): void {
    this.#waiting.push(work);
    if (this.#waiting.length >= this.most) this.finish();
    else this.#plan();
  }

  /** Does now what still waits. */
  finish(): void {
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const work of waiting) work();
  }

  #plan(): void {
    if (this.#isPlanned) return;
    this.#isPlanned = true;
    if (typeof requestIdleCallback !== "function") setTimeout(() => this.#go(() => true));
    else requestIdleCallback((idle) => this.#go(() => idle.timeRemaining() > 0), { timeout: 1000 });
  }

  #go(hasTime: () => boolean): void {
    this.#isPlanned = false;
    do {
      for (const work of this.#waiting.splice(0, doneAtOnce)) work();
    } while (this.#waiting.length > 0 && hasTime());
    if (this.#waiting.length > 0) this.#plan();
  }
}
