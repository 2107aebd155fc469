export type ByteRange = { start: number; end: number };

/**
 * Whoever asks for everything from some byte on plays a film, and stops reading when a few seconds are
 * in store. An answer that waits for them would hold one of the few connections that a browser opens,
 * and a page with six films would get nothing else. So it ends here, and they ask on from there.
 */
const OPEN_PIECE = 1024 * 1024;

/**
 * The bytes that a `Range` header asks for, both ends included. Null: all of them, also where
 * somebody asks for several ranges at once. "none": nothing of the file lies there.
 */
export function byteRange(header: string | undefined, size: number): ByteRange | "none" | null {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (first === undefined || last === undefined || (!first && !last)) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const wanted = last ? Number(last) : start + OPEN_PIECE - 1;
  const end = first ? Math.min(wanted, size - 1) : size - 1;
  if (first && last && Number(last) < Number(first)) return null;
  return start < size ? { start, end } : "none";
}
