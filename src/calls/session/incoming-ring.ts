import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { subscribeEphemeral } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { callStateStore } from "@/derived/calls/call-session";
import { type IncomingCall, incomingCallStore } from "@/derived/calls/incoming-call";
import { chatIdOfCall, isInRoster } from "@/derived/calls/roster";
import { uuidToString } from "@/schema/ids";
import { dmPeerId } from "@/text/chat-names";

/**
 * Which call rings here. The service says so when somebody begins one; a page that came later, or had
 * no line, sees it from the roster of a direct chat instead, and rings for what is left of the time.
 */
export const INCOMING_RING_MS = 45_000;

let timer: ReturnType<typeof setTimeout> | undefined;
/** Until when somebody's call doesn't ring again by itself: it was answered, declined or missed. */
const quietUntil = new Map<string, number>();

const ringKey = ({ callId, fromUserId }: Pick<IncomingCall, "callId" | "fromUserId">) =>
  `${callId}:${fromUserId}`;

export function showIncomingCall(call: IncomingCall, ringMs: number): void {
  clearTimeout(timer);
  incomingCallStore.set(call);
  timer = setTimeout(dismissIncomingCall, ringMs);
}

export function dismissIncomingCall(): void {
  clearTimeout(timer);
  const call = incomingCallStore.get();
  if (call) quietUntil.set(ringKey(call), Date.now() + INCOMING_RING_MS);
  incomingCallStore.set(null);
}

/** A direct chat with people in its call. */
export type RingCandidate = {
  readonly chatId: string;
  readonly callId: string;
  readonly peerId: string;
  readonly roster: readonly { readonly userId: string | null; readonly joinedAtMs: number }[];
};

/** The first of the calls in which the other one waits for the user. */
export function findIncomingCall(
  candidates: readonly RingCandidate[],
  selfId: string,
  nowMs: number,
  isSuppressed: (key: string) => boolean,
): (IncomingCall & { readonly remainingMs: number }) | null {
  for (const { chatId, callId, peerId: fromUserId, roster } of candidates) {
    const peer = roster.find(({ userId }) => userId === fromUserId);
    if (!peer || roster.some(({ userId }) => userId === selfId)) continue;
    const remainingMs = INCOMING_RING_MS - Math.max(0, nowMs - peer.joinedAtMs);
    if (remainingMs <= 0 || isSuppressed(ringKey({ callId, fromUserId }))) continue;
    return { chatId, callId, fromUserId, remainingMs };
  }
  return null;
}

/** Rings, and stops when somebody has answered elsewhere or the caller has given up. */
export const watchIncomingCalls: ClientWork = ({ stores }) => {
  const { callParticipants, chats } = stores;
  /** The user has been in these since they were empty: whoever hangs up isn't rung by who stays. */
  const visited = new Set<string>();
  /** The ring whose caller has been seen in the roster: their absence only counts from then on. */
  let seenRing: IncomingCall | null = null;

  const noteVisit = (callId: string) => {
    const roster = callParticipants.get(callId);
    if (!roster?.length) visited.delete(callId);
    else if (isInRoster(roster, stores.selfId.get())) visited.add(callId);
  };

  const followRing = () => {
    const ring = incomingCallStore.get();
    if (!ring) return;
    const roster = callParticipants.get(ring.callId);
    if (isInRoster(roster, stores.selfId.get())) dismissIncomingCall();
    else if (isInRoster(roster, ring.fromUserId)) seenRing = ring;
    else if (seenRing === ring) dismissIncomingCall();
  };

  const candidateOf = (callId: string): RingCandidate[] => {
    const roster = callParticipants.get(callId) ?? [];
    const people = roster.map(({ userId, joinedAtMs }) => ({
      userId: uuidToString(userId),
      joinedAtMs: Number(joinedAtMs),
    }));
    // Most calls are out of the question before anybody has looked for their chat.
    const isFresh = people.some(({ joinedAtMs }) => joinedAtMs > Date.now() - INCOMING_RING_MS);
    if (!isFresh || visited.has(callId)) return [];
    const chatId = chatIdOfCall(chats, callId);
    const chat = chats.get(chatId ?? "");
    const peerId = dmPeerId(chat, stores.selfId.get());
    if (chatId === null || peerId === null || chat?.kind !== ChatKind.DIRECT) return [];
    return [{ chatId, callId, peerId, roster: people }];
  };

  const detectIncomingCall = (callIds: readonly string[]) => {
    const { activeSession, isConnecting } = callStateStore.get();
    const selfId = stores.selfId.get();
    if (incomingCallStore.get() || activeSession || isConnecting || !selfId) return;
    const now = Date.now();
    const isSuppressed = (key: string) => (quietUntil.get(key) ?? 0) > now;
    const found = findIncomingCall(callIds.flatMap(candidateOf), selfId, now, isSuppressed);
    if (!found) return;
    const { remainingMs, ...call } = found;
    showIncomingCall(call, remainingMs);
  };

  const stops = [
    // First: the next line may find a call that rings already, whose end has to be noticed too.
    incomingCallStore.listen(followRing),
    // What began to ring during another call rings after it.
    callStateStore.listen(() => detectIncomingCall([...callParticipants.keys()])),
    callParticipants.subscribe((_, changedId) => {
      const callIds = changedId === undefined ? [...callParticipants.keys()] : [changedId];
      for (const callId of callIds) noteVisit(callId);
      followRing();
      detectIncomingCall(callIds);
    }),
    subscribeEphemeral(({ kind }) => {
      if (kind.case !== "incomingCall") return;
      const chatId = uuidToString(kind.value.chatId);
      const callId = uuidToString(kind.value.callId);
      const fromUserId = uuidToString(kind.value.fromUserId);
      if (!chatId || !callId || !fromUserId) return;
      showIncomingCall({ chatId, callId, fromUserId }, INCOMING_RING_MS);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    dismissIncomingCall();
    quietUntil.clear();
  };
};
