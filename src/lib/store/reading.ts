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
export type Reads = { readonly sources: Source[]; readonly values: readonly unknown[] };

/**
 * All running computations share two lists, each of them its end: a long list of small values would
 * pay more for lists of their own than for the values.
 */
const sources: (Source | undefined)[] = [];
const values: unknown[] = [];
let end = 0;
let isNoting = false;
let follower: Observer | null = null;

/** Whether anybody wants to know what is read. */
export const isReadNoted = (): boolean => isNoting;

/** Who has to watch whatever is read now. */
export const readFollower = (): Observer | null => follower;

/** A store calls this with everything that it gives out. */
export function noteRead(source: Source, value: unknown): void {
  if (!isNoting) return;
  sources[end] = source;
  values[end] = value;
  end++;
}

/** The same for whatever watches itself. */
export function noteWatched(source: Source, value: unknown): void {
  if (follower) source.watch(follower);
  noteRead(source, value);
}

/**
 * Runs a computation, which mustn't throw, and says what it read. A follower watches all of it from
 * the moment of reading.
 */
export function collectReads(computation: { run(): void }, by: Observer | null): Reads {
  const [start, wasNoting, outerFollower] = [end, isNoting, follower];
  isNoting = true;
  follower = by;
  computation.run();
  isNoting = wasNoting;
  follower = outerFollower;
  const reads = { sources: sources.slice(start, end) as Source[], values: values.slice(start, end) };
  sources.fill(undefined, start, end);
  values.fill(undefined, start, end);
  end = start;
  return reads;
}

/** Reads something that the computation around it needn't be woken for. */
export function unwatched<T>(read: () => T): T {
  const [wasNoting, outerFollower] = [isNoting, follower];
  isNoting = false;
  follower = null;
  try {
    return read();
  } finally {
    isNoting = wasNoting;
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
