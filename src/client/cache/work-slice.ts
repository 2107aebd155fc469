import { createClock } from "../sync/clock";

/** So long may work last before the page gets its turn. */
const SLICE_MS = 8;

const clock = createClock();

/** Cuts long work: `if (slice.isOver) await slice.next()`. */
export class WorkSlice {
  #startedAt = clock.now();

  get isOver(): boolean {
    return clock.now() - this.#startedAt >= SLICE_MS;
  }

  /** Resolves in a new turn of the event loop. */
  async next(): Promise<void> {
    await new Promise<void>((resolve) => clock.defer(resolve, 0));
    this.#startedAt = clock.now();
  }
}
