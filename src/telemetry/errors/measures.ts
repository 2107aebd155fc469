import type { Moment } from "./types";

/** Milliseconds since 1970 as the text of nanoseconds, which no number holds exactly. */
export const nano = (milliseconds = Date.now()): string => `${milliseconds}000000`;

/** Orders and ages what happens in one program. Means nothing elsewhere. */
export const mono = (): number => performance.now();

export const moment = (): Moment => ({ unixMs: Date.now(), monotonicMs: mono() });

const hex = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, "0"));
/** Asking for random bytes takes longer than all the rest of a breadcrumb: so many come at once. */
const pool = new Uint8Array(16 * 64);
let next = pool.length;

function randomByte(): number {
  if (next === pool.length) {
    crypto.getRandomValues(pool);
    next = 0;
  }
  return pool[next++] as number;
}

/** A random id. `crypto.randomUUID` is missing on pages that came without encryption. */
export function id(): string {
  let text = "";
  for (let index = 0; index < 16; index++) {
    let byte = randomByte();
    if (index === 6) byte = (byte & 15) | 64;
    if (index === 8) byte = (byte & 63) | 128;
    if (index === 4 || index === 6 || index === 8 || index === 10) text += "-";
    text += hex[byte];
  }
  return text;
}

/** A random id of a trace, or with 16 digits of a span. */
export function hexId(digits: 16 | 32): string {
  let text = "";
  while (text.length < digits) text += hex[randomByte()];
  return text;
}
