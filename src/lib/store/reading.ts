import type { Observer } from "./observers";

/**
 * What a computation reads: a row of a table, a whole table, a value. Stores report each read here,
 * so that whoever computes a value knows what it came from, without naming it.
 */
export interface Source {
  /** What stands there now; for a whole table something that differs after every change. */
  peek(): unknown;
  /**
   * Has the observer marked at each change, before anybody can read the new value. Returns the source
   * that is watched now and has to be unwatched: for a missing row it may be another one.
   */
  watch(observer: Observer): Source;
  unwatch(observer: Observer): void;
}

/** In the order of reading; the value at an index is what its source held. */
export type Reads = { readonly sources: Source[]; readonly values: unknown[] };

let reads: Reads | null = null;
let follower: Observer | null = null;

/** Whether anybody wants to know what is read. */
export const isReadNoted = (): boolean => reads !== null;

/** Who has to watch whatever is read now. */
export const readFollower = (): Observer | null => follower;

/** A store calls this with everything that it gives out, once the follower watches it. */
export function noteRead(source: Source, value: unknown): void {
  if (reads === null) return;
  reads.sources.push(source);
  reads.values.push(value);
}

/** The same for a store that is its own source. */
export function noteWatched(source: Source, value: unknown): void {
  if (follower) source.watch(follower);
  noteRead(source, value);
}

/** Runs a computation and adds what it reads, also when it fails. `by` watches all of it at once. */
export const collectReads = <T>(into: Reads, by: Observer | null, compute: () => T): T =>
  reading(into, by, compute);

/** Reads something that the computation around it needn't be woken for. */
export const unwatched = <T>(read: () => T): T => reading(null, null, read);

function reading<T>(into: Reads | null, by: Observer | null, work: () => T): T {
  const [outer, outerFollower] = [reads, follower];
  reads = into;
  follower = by;
  try {
    return work();
  } finally {
    reads = outer;
    follower = outerFollower;
  }
}

let changes = 0;

/** A store calls this with every write. */
export function noteChange(): void {
  changes++;
}

/**
 * Grows with every write of any store, and with the clock's minutes: while it stands still, no value
 * can have changed.
 */
export const changeCount = (): number => changes + Math.floor(Date.now() / 60_000);
