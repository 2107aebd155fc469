/*
 * Gathers from the client's tables one entry for each chat whose call has people in it. The plain
 * function reads the stores as they are; the hook runs it as a derived value and compares old and
 * new lists record by record, so a list rebuilt with the same contents counts as the same.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { type ClientStores, ulmera } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { chatTitle } from "@/text/chat-names";

/** A call with people in it, in a chat of the user's. */
export type LiveCall = {
  readonly callId: string;
  readonly chatId: string;
  readonly title: string;
  readonly roster: readonly CallParticipant[];
  /** This page takes part. */
  readonly isJoined: boolean;
};

export function liveCallsOf(stores: ClientStores): LiveCall[] {
  const { chats, users, selfId, calls, callParticipants } = stores;
  const joinedId = activeCallSessionStore.get()?.callId;
  return [...chats.entries()].flatMap(([chatId, chat]) => {
    const callId = uuidToString(chat.callId);
    if (!callId) return [];
    const roster = callParticipants.get(callId);
    // A chat can name a call whose record or roster isn't in the tables; that chat, like one with
    // an empty roster, gives no entry.
    if (!calls.has(callId) || !roster?.length) return [];
    const title = chatTitle(chat, users, selfId.get());
    return { callId, chatId, title, roster, isJoined: callId === joinedId };
  });
}

/** Lists whose records hold the same. */
export const areSameRecords = <Shape extends object>(a: readonly Shape[], b: readonly Shape[]) =>
  a.length === b.length && a.every((record, at) => isSameRecord(record, b[at] as Shape));

export function useLiveCalls(): readonly LiveCall[] {
  const { stores } = ulmera();
  return useDerived(() => liveCallsOf(stores), [stores], areSameRecords);
}
