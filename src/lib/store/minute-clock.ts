import type { Observer } from "./observers";
import type { Unsubscribe } from "./value-store";
import { ValueStore } from "./value-store";

const MINUTE_MS = 60_000;

const minuteNow = (): number => Date.now() - (Date.now() % MINUTE_MS);

class MinuteClock extends ValueStore<number> {
  #isTicking = false;

  constructor() {
    super(minuteNow());
  }

  override get(): number {
    this.#catchUp();
    return super.get();
  }

  override changedAt(): number {
    this.#catchUp();
    return super.changedAt();
  }

  /** Whoever watches hears of a new minute from the timer: never in the middle of a drawing. */
  #catchUp(): void {
    if (!this.isObserved) this.set(minuteNow());
  }

  override listen(listener: (minute: number) => void): Unsubscribe {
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
        this.set(minuteNow());
      },
      MINUTE_MS - (Date.now() % MINUTE_MS),
    );
  }
}

/** The whole minute that it is now: everything that says "5 min ago" or "today" goes by it. */
export const minuteClock: ValueStore<number> = new MinuteClock();

/** The time now, for what is to be worked out anew with every minute. */
export function timeNow(): number {
  minuteClock.get();
  return Date.now();
}
