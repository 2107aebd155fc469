import { doublingDelay } from "@/lib/back-off";

const FIRST_MS = 800;
const LONGEST_MS = 15_000;

/** The wait before the next try, longer after every failure. */
export class RetryPause {
  readonly #resume: () => void;
  #failures = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(resume: () => void) {
    this.#resume = resume;
  }

  get isRunning(): boolean {
    return this.#timer !== undefined;
  }

  /** How long the next wait will be. */
  get delayMs(): number {
    return doublingDelay(this.#failures, FIRST_MS, LONGEST_MS);
  }

  /**
   * A wait that runs already isn't begun anew, or new messages would put the next try off. What fails
   * meanwhile fails for the same reason.
   */
  start(): void {
    if (this.#timer !== undefined) return;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.#resume();
    }, this.delayMs);
    this.#failures++;
  }

  /** The next wait is a short one again. */
  reset(): void {
    this.#failures = 0;
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
