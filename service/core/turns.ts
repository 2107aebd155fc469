/** So long one person may be served before whoever else waits. */
const SLICE_MS = 8;

/** Work in steps of a few milliseconds: between them others are served. */
export type Steps<Result = void> = Generator<void, Result>;

/** A person's id, or whatever stands for somebody unknown. */
export type Who = string | object;

/** What one person still wants done, in its order. */
type Line = { waiting: (() => void)[]; servedMs: number };

/**
 * Shares the service's one thread. A person's work is done at once, until their slice of the round is
 * used up: then it waits, and all connections are heard, before the next in line has a slice. So others
 * wait for a slice or a single step, however much one person asks for.
 */
export class Turns {
  /** By person; whoever had a slice goes to the end. */
  readonly #lines = new Map<Who, Line>();
  #serving: Line | undefined;
  #isPlanned = false;
  #isStopped = false;

  /** Does the work now or in its turn, after everything that this person has asked for before. */
  take(person: Who, work: () => void): void {
    if (this.#isStopped) return;
    let line = this.#lines.get(person);
    if (!line) {
      line = { waiting: [], servedMs: 0 };
      this.#lines.set(person, line);
    }
    line.waiting.push(work);
    if (!this.#serving && line.waiting.length === 1) this.#serve(line);
    this.#plan();
  }

  /** Does work that takes long, step by step. Whatever else the person asks for goes on beside it. */
  run<Result>(person: Who, steps: Steps<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      const goOn = () => {
        try {
          const { done, value } = steps.next();
          if (done) resolve(value);
          else this.take(person, goOn);
        } catch (error) {
          reject(error);
        }
      };
      this.take(person, goOn);
    });
  }

  /** Forgets whatever waits, for good. */
  stop(): void {
    this.#isStopped = true;
    this.#lines.clear();
  }

  #serve(line: Line): void {
    this.#serving = line;
    let now = performance.now();
    while (line.servedMs < SLICE_MS) {
      const work = line.waiting.shift();
      if (!work) break;
      try {
        work();
      } catch (error) {
        console.error(error);
      }
      const done = performance.now();
      line.servedMs += done - now;
      now = done;
    }
    this.#serving = undefined;
  }

  #plan(): void {
    if (this.#isPlanned || this.#isStopped) return;
    this.#isPlanned = true;
    setImmediate(() => this.#nextRound());
  }

  /** A round begins when all connections were heard. One person gets a slice in it. */
  #nextRound(): void {
    this.#isPlanned = false;
    let next: [Who, Line] | undefined;
    for (const entry of this.#lines) {
      const [person, line] = entry;
      line.servedMs = 0;
      if (line.waiting.length === 0) this.#lines.delete(person);
      else next ??= entry;
    }
    if (!next) return;
    const [person, line] = next;
    this.#lines.delete(person);
    this.#lines.set(person, line);
    this.#serve(line);
    this.#plan();
  }
}
