export type ByteRange = { start: number; end: number };

/**
 * The bytes that a `Range` header asks for, both ends included. Null: all of them, also where
 * somebody asks for several ranges at once. "none": nothing of the file lies there.
 */
export function byteRange(header: string | undefined, size: number): ByteRange | "none" | null {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (first === undefined || last === undefined || (!first && !last)) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  if (first && last && Number(last) < Number(first)) return null;
  return start < size ? { start, end } : "none";
}
