/** The service's time. Tests move it forward; whoever waits for a due time hears of that. */
export class Clock {
  readonly #listeners = new Set<() => void>();
  #ahead = 0;

  now(): number {
    return Date.now() + this.#ahead;
  }

  advance(ms: number): void {
    this.#ahead += ms;
    for (const listener of [...this.#listeners]) listener();
  }

  onAdvance(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Runs the work once, after this much of the service's time. Answers how to call it off. */
  after(ms: number, work: () => void): () => void {
    const due = this.now() + ms;
    let timer: NodeJS.Timeout | undefined;
    const stop = () => {
      clearTimeout(timer);
      stopListening();
    };
    const wait = () => {
      clearTimeout(timer);
      const rest = due - this.now();
      if (rest > 0) timer = setTimeout(wait, rest);
      else {
        stop();
        work();
      }
    };
    const stopListening = this.onAdvance(wait);
    // What is overdue is done soon as well, but never before this has answered.
    timer = setTimeout(wait, Math.max(0, ms));
    return stop;
  }
}
