import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { TableStore } from "@/lib/store/table-store";
import { isUuid } from "@/schema/ids";

type Roster = readonly CallParticipant[];

export const isInRoster = (roster: Roster | undefined, userId: string | null): boolean =>
  roster?.some((participant) => isUuid(participant.userId, userId)) ?? false;

export const hasOthers = (roster: Roster | undefined, selfId: string | null): boolean =>
  roster?.some((participant) => !isUuid(participant.userId, selfId)) ?? false;

/** The chat that a call belongs to; null for one that the user reached by a link. */
export function chatIdOfCall(chats: TableStore<Chat>, callId: string): string | null {
  for (const [chatId, chat] of chats.entries()) {
    if (isUuid(chat.callId, callId)) return chatId;
  }
  return null;
}
