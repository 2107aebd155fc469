/**
 * What a computation reads. Stores report each read here, so that whoever computes a value knows
 * what it came from, without naming it.
 */
export interface Source {
  /** What `key` stands for now; without a key, something that differs after every change. */
  peek(key?: string): unknown;
  /** Has the observer marked at each change, before anybody can read the new value. */
  watch(key: string | undefined, observer: Observer): void;
  unwatch(key: string | undefined, observer: Observer): void;
}

export interface Observer {
  mark(): void;
}

export type Read = { readonly source: Source; readonly key: string | undefined; value: unknown };

let reads: Read[] | null = null;

/** A store calls this with everything that it gives out. */
export function noteRead(source: Source, key: string | undefined, value: unknown): void {
  reads?.push({ source, key, value });
}

/** Runs a computation and adds what it reads to the list, also when it fails. */
export const collectReads = <T>(into: Read[], compute: () => T): T => readingInto(into, compute);

/** Reads something that the computation around it needn't be woken for. */
export const unwatched = <T>(read: () => T): T => readingInto(null, read);

function readingInto<T>(list: Read[] | null, work: () => T): T {
  const outer = reads;
  reads = list;
  try {
    return work();
  } finally {
    reads = outer;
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
