/** Whoever asks for a key while its work runs shares that run; the next one starts anew. */
export class SingleFlight<Result> {
  readonly #running = new Map<string, Promise<Result>>();

  run(key: string, work: () => Promise<Result>): Promise<Result> {
    const running = this.#running.get(key);
    if (running) return running;
    const started = work().finally(() => {
      if (this.#running.get(key) === started) this.#running.delete(key);
    });
    this.#running.set(key, started);
    return started;
  }

  /** Whoever asks from now on starts anew, whatever still runs. */
  forget(key?: string): void {
    if (key === undefined) this.#running.clear();
    else this.#running.delete(key);
  }
}
