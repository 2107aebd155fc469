import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { postAction } from "../messages/post";
import { moveMark, tellReadState } from "../messages/read-state";
import { memberIds } from "./access";

/**
 * Writes into a chat what somebody did there. A forum shows its topics and never its own messages,
 * so nobody could read these: they count as read.
 */
export function report(
  tx: Transaction,
  chat: Chat,
  userId: string,
  action: Parameters<typeof postAction>[3],
): void {
  const { msgId } = postAction(tx, chat, userId, action);
  if (chat.kind !== ChatKind.FORUM) return;
  const timelineId = idText(chat.timelineId);
  for (const memberId of memberIds(tx, chat)) {
    moveMark(tx, memberId, timelineId, Number(msgId));
    // Also whoever isn't connected now: his devices count, but can't know that this is read.
    tellReadState(tx, memberId, timelineId);
  }
}
