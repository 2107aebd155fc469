import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { postAction } from "../messages/post";
import { moveMark, tellReadState } from "../messages/read-state";
import { memberIds } from "./access";

type Action = Parameters<typeof postAction>[3];

/** How long who came or went is told of no more when they do so again. */
const QUIET_MS = 60 * 60_000;

/**
 * Writes into a chat that somebody came or went: whoever does so all the time would fill it alone.
 * Whoever was removed since can't do so at will, and nobody would know that they are back.
 */
export function reportPassage(
  tx: Transaction,
  chat: Chat,
  userId: string,
  action: Extract<Action, { case: "memberJoined" | "memberLeft" }>,
): void {
  const toldBy = (whose: "sender = ?" | "sender <> ?") =>
    tx.tables.messages.where(
      `timeline = ? AND created > ? AND kind = ? AND words = '' AND ${whose} ORDER BY id`,
      idText(chat.timelineId),
      tx.now - QUIET_MS,
      ContentKind.TEXT,
      userId,
    );
  const last = toldBy("sender = ?").findLast(({ action: told }) => told?.kind.case === action.case);
  const wasRemovedSince = ({ msgId }: Message) =>
    toldBy("sender <> ?").some((told) => told.msgId > msgId && removedBy(told) === userId);
  if (!last || wasRemovedSince(last)) report(tx, chat, userId, action);
}

/** Whom a message tells to have been removed. */
function removedBy({ action }: Message): string | null {
  const kind = action?.kind;
  const isRemoval = kind?.case === "memberKicked" || kind?.case === "memberBanned";
  return isRemoval ? idText(kind.value.userId) : null;
}

/**
 * Writes into a chat what somebody did there. A forum shows its topics and never its own messages,
 * so nobody could read these: they count as read.
 */
export function report(tx: Transaction, chat: Chat, userId: string, action: Action): void {
  const { msgId } = postAction(tx, chat, userId, action);
  if (chat.kind !== ChatKind.FORUM) return;
  const timelineId = idText(chat.timelineId);
  for (const memberId of memberIds(tx, chat)) {
    moveMark(tx, memberId, timelineId, Number(msgId));
    // Also whoever isn't connected now: their devices count, but can't know that this is read.
    tellReadState(tx, memberId, timelineId);
  }
}
