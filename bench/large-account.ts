/*
 * Fills the service's tables directly, in a single transaction, with groups for benches to open.
 * Each group gets a new person who owns it and writes its messages, and the given user joins as a
 * further member: "Person 3" writes in "Group 3". Numbers start at 0, and benches find chats by
 * these titles.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { getIn, makeChat } from "../service/chats/membership";
import { idOf, idText } from "../service/core/ids";
import { makeUser } from "../service/people/new-user";
import { writeMessages } from "../service/seed/large";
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
      writeMessages(tx, chat, messages, (msgId) => ({
        sender: writerId,
        text: `What happened in the ${msgId}th message of this chat, in some ten words`,
      }));
    }
  });
}
