import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  firstIdOf,
  holdsMessage,
  lastIdOf,
  refreshWindowView,
  type TimelineWindow,
  type WindowSlice,
} from "./timeline-window";

/**
 * Brings messages into a window, whether a page of history or a single live one: a message with a
 * known id replaces the old copy, and slices that touch become one. The slice with the anchor
 * becomes the active one; without an anchor the active slice stays, known by its last message.
 */
export function mergeIntoWindow(
  window: TimelineWindow,
  messages: readonly Message[],
  lastMsgId: bigint,
  anchorMsgId?: bigint,
): TimelineWindow {
  const before = window.slices[window.active];
  const slices = mergeSlices(window.slices, slicesOf(messages));
  const wanted = anchorMsgId ?? (before && lastIdOf(before));
  const found = slices.findIndex((slice) => wanted !== undefined && holdsMessage(slice, wanted));
  const active = found < 0 ? Math.max(0, slices.length - 1) : found;
  return refreshWindowView({ ...window, slices, active }, lastMsgId);
}

/** Runs of consecutive ids; of two messages with one id the later in the list counts. */
function slicesOf(messages: readonly Message[]): WindowSlice[] {
  const runs: Message[][] = [];
  for (const message of messages.toSorted((a, b) => Number(a.msgId - b.msgId))) {
    const run = runs.at(-1);
    const lastId = run?.at(-1)?.msgId;
    if (run && lastId === message.msgId) run[run.length - 1] = message;
    else if (run && lastId === message.msgId - 1n) run.push(message);
    else runs.push([message]);
  }
  return runs.map((run) => ({ messages: run }));
}

/** One pass over both sorted lists. Within each list the slices don't touch one another. */
function mergeSlices(known: readonly WindowSlice[], fresh: readonly WindowSlice[]): WindowSlice[] {
  const merged: WindowSlice[] = [];
  let [nextKnown, nextFresh] = [0, 0];
  while (nextKnown < known.length || nextFresh < fresh.length) {
    const [old, brought] = [known[nextKnown], fresh[nextFresh]];
    const isFresh = !old || (brought !== undefined && firstIdOf(brought) < firstIdOf(old));
    const slice = (isFresh ? brought : old) as WindowSlice;
    if (isFresh) nextFresh++;
    else nextKnown++;
    const last = merged.at(-1);
    if (!last || lastIdOf(last) + 1n < firstIdOf(slice)) merged.push(slice);
    // What a known slice shares with the ones before it came with a fresh one.
    else merged[merged.length - 1] = isFresh ? overlay(last, slice) : overlay(slice, last);
  }
  return merged;
}

/** Two slices that touch or overlap as one; where both hold a message, the upper one's counts. */
function overlay(lower: WindowSlice, upper: WindowSlice): WindowSlice {
  const start = firstIdOf(lower);
  const before = Math.max(0, Number(firstIdOf(upper) - start));
  const after = Number(lastIdOf(upper) - start) + 1;
  const { messages } = lower;
  const head = before < messages.length ? messages.slice(0, before) : messages;
  return { messages: head.concat(upper.messages, messages.slice(after)) };
}
