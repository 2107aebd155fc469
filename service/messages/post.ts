import { create, type MessageInitShape } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import {
  ContentKind,
  type Message,
  type MessageActionSchema,
  MessageSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { chatOfTimeline, memberIds } from "../chats/access";
import { idOf, idText } from "../core/ids";
import { notFound } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { tellReadState } from "./read-state";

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
  const chat = chatOfTimeline(tx, timelineId);
  tx.tables.timelines.put({ ...timeline, lastMsgId: message.msgId }, idText(chat.id));
  tx.tables.messages.put(message);
  tx.toTimeline(timelineId, { case: "messageSent", value: { message } });
  // Once for all messages of the call: a large group has many members to look at.
  tx.atEnd(`absent ${timelineId} ${senderId}`, () =>
    tellAbsentMembers(tx, chat, timelineId, senderId),
  );
  return message;
}

/** Who is connected but doesn't follow the timeline counts nothing: they are told their count. */
function tellAbsentMembers(
  tx: Transaction,
  chat: Chat,
  timelineId: string,
  senderId: string,
): void {
  for (const userId of memberIds(tx, chat)) {
    if (userId === senderId || !tx.live.isConnected(userId)) continue;
    if (!tx.live.follows(userId, timelineId)) tellReadState(tx, userId, timelineId);
  }
}

/** Writes into a chat, or into another timeline of it, what happened there. The sender did it. */
export function postAction(
  tx: Transaction,
  chat: Chat,
  senderId: string,
  kind: Action,
  timelineId = idText(chat.timelineId),
): Message {
  return postMessage(tx, timelineId, senderId, {
    contentKind: ContentKind.TEXT,
    action: { kind },
  });
}
