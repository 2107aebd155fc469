import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { getIn, makeChat } from "../service/chats/membership";
import { idOf, idText } from "../service/core/ids";
import type { Transaction } from "../service/core/transaction";
import { makeUser } from "../service/people/new-user";
import type { TestService, TestUser } from "../service/testing";

/** Gives the user many groups, with somebody who wrote some messages in each. */
export function fillAccount(
  service: TestService,
  { id: userId }: TestUser,
  { chats, messages }: { chats: number; messages: number },
): void {
  service.engine.transact((tx) => {
    for (let index = 0; index < chats; index++) {
      const writerId = idText(makeUser(tx, tx.newId(), { displayName: `Person ${index}` }).id);
      const ownerUserId = idOf(writerId);
      const chat = makeChat(tx, { kind: ChatKind.GROUP, title: `Group ${index}`, ownerUserId });
      for (const memberId of [writerId, userId]) getIn(tx, chat, memberId);
      writeMessages(tx, chat, messages);
    }
  });
}

function writeMessages(tx: Transaction, chat: Chat, count: number): void {
  const { id, timelineId, ownerUserId: senderUserId } = chat;
  for (let msgId = 1; msgId <= count; msgId++) {
    const text = `What happened in the ${msgId}th message of this chat, in some ten words`;
    const createdAtMs = BigInt(tx.now - (count - msgId) * 60_000);
    const randomId = idOf(tx.newId());
    tx.tables.messages.put(
      create(MessageSchema, {
        msgId: BigInt(msgId),
        timelineId,
        senderUserId,
        randomId,
        text: { text },
        createdAtMs,
      }),
    );
  }
  const timeline = tx.tables.timelines.get(idText(timelineId));
  if (timeline) tx.tables.timelines.put({ ...timeline, lastMsgId: BigInt(count) }, idText(id));
}
