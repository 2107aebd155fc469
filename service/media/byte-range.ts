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

type RangeAnswer = {
  readonly status: 200 | 206 | 416;
  readonly headers: Record<string, string | number>;
  /** The bytes to send. */
  readonly piece: ByteRange | null;
};

/** What a file is answered with: Safari plays nothing of a server that doesn't keep to ranges. */
export function answerRange(header: string | undefined, size: number): RangeAnswer {
  const range = byteRange(header, size);
  if (range === "none") {
    return { status: 416, headers: { "content-range": `bytes */${size}` }, piece: null };
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const place = range && { "content-range": `bytes ${start}-${end}/${size}` };
  return {
    status: range ? 206 : 200,
    headers: { "accept-ranges": "bytes", "content-length": end - start + 1, ...place },
    piece: size > 0 ? { start, end } : null,
  };
}
