import { constants, deflateRawSync } from "node:zlib";
import type { Steps } from "../core/turns";

/** A shorter answer is there as soon without. */
export const WORTH_PACKING = 32 * 1024;
/** What one step packs, and how far back a packed part can refer to what came before it. */
const PART = 128 * 1024;
const WINDOW = 32 * 1024;

/**
 * Packs an answer part by part; the parts together are one stream. Not in another thread: those are few,
 * and whoever uploads pictures can keep all of them busy.
 */
export function* packed(answer: Uint8Array): Steps<Uint8Array> {
  const parts: Uint8Array[] = [];
  for (let start = 0; start < answer.length; start += PART) {
    const end = start + PART;
    parts.push(
      deflateRawSync(answer.subarray(start, end), {
        finishFlush: end < answer.length ? constants.Z_SYNC_FLUSH : constants.Z_FINISH,
        dictionary: start > 0 ? answer.subarray(start - WINDOW, start) : undefined,
      }),
    );
    yield;
  }
  return Buffer.concat(parts);
}
