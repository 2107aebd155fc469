import { createHash } from "node:crypto";
import { constants, createReadStream } from "node:fs";
import { mkdir, open, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { setTimeout } from "node:timers/promises";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { answerRange } from "./byte-range";
import { type FileKind, variantMime } from "./variants";

/** What a test does to transfers. */
export type TransferFaults = {
  /** Milliseconds that each piece of a file waits. */
  slow: number;
  /** How many of the next parts are refused. */
  failParts: number;
};

async function* paced(source: AsyncIterable<Buffer>, { slow }: TransferFaults) {
  for await (const piece of source) {
    if (slow > 0) await setTimeout(slow);
    yield piece;
  }
}

/**
 * Writes a part to its place in the growing file and answers its tag; null when the part hasn't the
 * length that it must have.
 */
export async function receivePart(
  request: IncomingMessage,
  folder: string,
  { start, length }: { start: number; length: number },
  faults: TransferFaults,
  stopping: AbortSignal,
): Promise<string | null> {
  const hash = createHash("sha256");
  let received = 0;
  async function* counted(source: AsyncIterable<Buffer>) {
    for await (const piece of paced(source, faults)) {
      received += piece.length;
      if (received > length) return; // The rest belongs to the next part's place.
      hash.update(piece);
      yield piece;
    }
  }
  await mkdir(folder, { recursive: true });
  const file = await open(join(folder, "original"), constants.O_WRONLY | constants.O_CREAT);
  const target = file.createWriteStream({ start, flush: true });
  // Only then it's sure that nothing more is written.
  const closed = new Promise<void>((resolve) => target.once("close", resolve));
  await pipeline(request, counted, target, { signal: stopping }).finally(() => {
    target.destroy();
    return closed;
  });
  return received === length ? `"${hash.digest("base64url")}"` : null;
}

/** Documents that could run scripts of their own in the name of this service. */
const canRun = /^text\/|html|xml|svg/i;

const percentEncoded = (sign: string) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`;

/** What the browser is told of a file's content. */
function contentHeaders({ mime, fileName }: MediaFile, kind: FileKind): Record<string, string> {
  const type = kind === "original" ? mime || "application/octet-stream" : variantMime;
  const headers: Record<string, string> = {
    "content-type": type,
    "x-content-type-options": "nosniff",
    "cache-control": "private, max-age=3600, immutable",
  };
  if (kind === "original") {
    const name = encodeURIComponent(fileName).replace(/['()*]/g, percentEncoded);
    headers["content-disposition"] = `inline; filename*=UTF-8''${name}`;
  }
  if (canRun.test(type)) headers["content-security-policy"] = "sandbox";
  return headers;
}

/** Answers a file, or the range of it that was asked for, straight from the disk. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: MediaFile,
  { folder, kind }: { folder: string; kind: FileKind },
  faults: TransferFaults,
): Promise<void> {
  const path = join(folder, kind);
  const { size } = await stat(path);
  const { status, headers, piece } = answerRange(request.headers.range, size);
  response.writeHead(status, { ...(status !== 416 && contentHeaders(file, kind)), ...headers });
  if (request.method === "HEAD" || !piece) response.end();
  else {
    const source = createReadStream(path, piece);
    await pipeline(source, (pieces: AsyncIterable<Buffer>) => paced(pieces, faults), response);
  }
}
