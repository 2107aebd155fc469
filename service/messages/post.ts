import { create, type MessageInitShape } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import {
  ContentKind,
  type Message,
  type MessageActionSchema,
  MessageSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { chatOfTimeline } from "../chats/access";
import { idOf, idText } from "../core/ids";
import { notFound } from "../core/refusals";
import type { Transaction } from "../core/transaction";

type Action = NonNullable<MessageInitShape<typeof MessageActionSchema>["kind"]>;

/** Appends a message to a timeline under the next id and tells its readers. */
export function postMessage(
  tx: Transaction,
  timelineId: string,
  senderId: string,
  fields: MessageInitShape<typeof MessageSchema>,
): Message {
  const timeline = tx.tables.timelines.get(timelineId);
  if (!timeline) throw notFound("timeline");
  const message = create(MessageSchema, {
    ...fields,
    msgId: timeline.lastMsgId + 1n,
    timelineId: timeline.id,
    senderUserId: idOf(senderId),
    createdAtMs: BigInt(tx.now),
  });
  const chatId = idText(chatOfTimeline(tx, timelineId).id);
  tx.tables.timelines.put({ ...timeline, lastMsgId: message.msgId }, chatId);
  tx.tables.messages.put(message);
  tx.toTimeline(timelineId, { case: "messageSent", value: { message } });
  return message;
}

/** Writes into a chat what happened there. The sender is who did it. */
export function postAction(tx: Transaction, chat: Chat, senderId: string, kind: Action): Message {
  return postMessage(tx, idText(chat.timelineId), senderId, {
    contentKind: ContentKind.TEXT,
    action: { kind },
  });
}
