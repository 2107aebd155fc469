import { minuteMs } from "@/lib/durations";
import type { Observer } from "./observers";
import type { Unsubscribe } from "./value-store";
import { ValueStore } from "./value-store";

const startOfStep = (stepMs: number): number => Date.now() - (Date.now() % stepMs);

/** Tells the time in whole steps, and ticks only while somebody watches. */
export class StepClock extends ValueStore<number> {
  readonly #stepMs: number;
  #isTicking = false;

  constructor(stepMs: number) {
    super(startOfStep(stepMs));
    this.#stepMs = stepMs;
  }

  override get(): number {
    this.#catchUp();
    return super.get();
  }

  override changedAt(): number {
    this.#catchUp();
    return super.changedAt();
  }

  /** Whoever watches hears of a new step from the timer: never in the middle of a drawing. */
  #catchUp(): void {
    if (!this.isObserved) this.set(startOfStep(this.#stepMs));
  }

  override listen(listener: (time: number) => void): Unsubscribe {
    this.#catchUp();
    this.#tick();
    return super.listen(listener);
  }

  override watch(observer: Observer): void {
    this.#catchUp();
    this.#tick();
    super.watch(observer);
  }

  #tick(): void {
    if (this.#isTicking) return;
    this.#isTicking = true;
    setTimeout(
      () => {
        this.#isTicking = false;
        if (!this.isObserved) return;
        this.#tick();
        this.set(startOfStep(this.#stepMs));
      },
      this.#stepMs - (Date.now() % this.#stepMs),
    );
  }
}

/** The whole minute that it is now: everything that says "5 min ago" or "today" goes by it. */
export const minuteClock: ValueStore<number> = new StepClock(minuteMs);

/** The time now, for what is to be worked out anew with every minute. */
export function timeNow(): number {
  minuteClock.get();
  return Date.now();
}
