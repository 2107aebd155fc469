import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";

/** What was written in the chat of a call meanwhile: the messages after `from`, up to `to`. */
export type CallSessionRange = { readonly from: bigint; readonly to?: bigint };

/** None for other messages. A call that still runs has no end. */
export function callSessionRange({ action }: Message): CallSessionRange | null {
  const kind = action?.kind;
  if (kind?.case === "callStarted") return { from: kind.value.callFromMsgId };
  if (kind?.case !== "callEnded") return null;
  return { from: kind.value.callFromMsgId, to: kind.value.callToMsgId };
}

/** By the loaded messages: how far each session reached that has ended, by where it began. */
const knownEnds = new WeakMap<readonly Message[], ReadonlyMap<bigint, bigint>>();

function endsIn(messages: readonly Message[]): ReadonlyMap<bigint, bigint> {
  const known = knownEnds.get(messages);
  if (known) return known;
  const ends = new Map<bigint, bigint>();
  for (const message of messages) {
    const range = callSessionRange(message);
    if (range?.to !== undefined) ends.set(range.from, range.to);
  }
  knownEnds.set(messages, ends);
  return ends;
}

/** How many messages a session has, and the last of them. */
export function callSessionMessages(
  { from, to }: CallSessionRange,
  messages: readonly Message[],
  callTailId: bigint,
): { count: number; end: bigint } {
  const end = to ?? endsIn(messages).get(from) ?? callTailId;
  return { count: end > from ? Number(end - from) : 0, end };
}
