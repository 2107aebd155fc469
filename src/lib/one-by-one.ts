/**
 * Does one thing after another: what is asked for last is done last. A failure is its asker's alone, the
 * next thing is done all the same. Work of different keys goes on side by side.
 */
export class OneByOne {
  readonly #last = new Map<string, Promise<void>>();
  #isOver = false;

  /** How many keys have work that isn't done. */
  get size(): number {
    return this.#last.size;
  }

  get isOver(): boolean {
    return this.#isOver;
  }

  /** Answers as the work does. */
  run<Result>(work: () => Promise<Result>, key = ""): Promise<Result> {
    const done = (this.#last.get(key) ?? Promise.resolve()).then(() => {
      if (this.#isOver) throw new Error("ended before its turn");
      return work();
    });
    const settled = done.then(
      () => {},
      () => {},
    );
    this.#last.set(key, settled);
    void settled.then(() => {
      if (this.#last.get(key) === settled) this.#last.delete(key);
    });
    return done;
  }

  /** Begins nothing more. */
  end(): void {
    this.#isOver = true;
  }
}
