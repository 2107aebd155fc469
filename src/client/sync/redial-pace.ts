import { spreadDelay } from "@/lib/back-off";
import { coreLog } from "@/wire/core-logger";

const FIRST_BASE_MS = 50;
const LARGEST_BASE_MS = 2000;
const LONG_RUN_MS = 30_000;
const FAST_END_MS = 1000;
const FAST_ENDS_ALLOWED = 2;

/**
 * How long to wait before the next stream. A stream that ends in peace is opened again almost at
 * once, unless that happens over and over.
 */
export class RedialPace {
  #baseMs = FIRST_BASE_MS;
  #fastEnds = 0;

  get fastEnds(): number {
    return this.#fastEnds;
  }

  /** Takes how the last stream ended; the answer may call a clean end broken. */
  next(wasBroken: boolean, lastedMs: number): { delayMs: number; isBroken: boolean } {
    let isBroken = wasBroken;
    if (lastedMs >= FAST_END_MS) this.#fastEnds = 0;
    else if (!wasBroken && ++this.#fastEnds > FAST_ENDS_ALLOWED) {
      isBroken = true;
      coreLog.warn("sync channel ends instantly in a loop — escalating to backoff", {
        streak: this.#fastEnds,
      });
    }
    if (lastedMs > LONG_RUN_MS) this.#baseMs = FIRST_BASE_MS;
    const delayMs = spreadDelay(this.#baseMs, 0.5, 1.25);
    this.#baseMs = isBroken ? Math.min(this.#baseMs * 2, LARGEST_BASE_MS) : FIRST_BASE_MS;
    return { delayMs, isBroken };
  }
}
