import { minuteMs } from "@/lib/durations";
import type { Source } from "./source";

/** A computation that wants to know what it came from, without naming it. */
export interface Reader {
  reads(source: Source): void;
}

let reader: Reader | null = null;

/** Whether anybody wants to know what is read. */
export const isReadNoted = (): boolean => reader !== null;

/** To be called by whatever is read, before it is. */
export function noteRead(source: Source): void {
  reader?.reads(source);
}

/** Returns who was told until now, and has to be again afterwards. */
export function tellReader(next: Reader | null): Reader | null {
  const last = reader;
  reader = next;
  return last;
}

/** Reads something that the computation around it needn't be woken for. */
export function unwatched<T>(read: () => T): T {
  const outer = tellReader(null);
  try {
    return read();
  } finally {
    tellReader(outer);
  }
}

let changes = 0;
let minute = 0;

/** Numbers a write of any store. */
export const nextChange = (): number => ++changes;

/** The number of the last write. */
export const lastChange = (): number => changes;

/**
 * The same for whoever nobody tells of changes: while it stands still, no value can have changed. A
 * new minute counts too, since the clock only looks when it is asked.
 */
export function lastChangeByNow(): number {
  const now = Math.floor(Date.now() / minuteMs);
  if (now !== minute) changes++;
  minute = now;
  return changes;
}
