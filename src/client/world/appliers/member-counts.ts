import { uuidToString } from "@/schema/ids";
import type { World } from "../world";
import { isSameId } from "./rows";

/*
 * How many members a chat has is known from its state on. A topic has those of its forum, whose
 * stream tells who comes and goes.
 */

function withTopics({ tables: { chats } }: World, chatId: string): string[] {
  const { id } = chats.get(chatId) ?? {};
  const topics = [...chats.entries()].filter(
    ([, { parentChatId }]) => parentChatId && isSameId(parentChatId, id),
  );
  return [chatId, ...topics.map(([topicId]) => topicId)];
}

/**
 * Counts somebody who came (1) or went (−1). After a start events may come again that the stored
 * count holds already: `seq` tells them.
 */
export function countMember(world: World, chatId: string, change: 1 | -1, seq?: bigint): void {
  const { membersCountedTo, tables } = world;
  for (const id of withTopics(world, chatId)) {
    const count = tables.participantsCount.get(id);
    if (count === undefined) continue;
    if (seq !== undefined) {
      if (seq <= (membersCountedTo.get(id) ?? -1n)) continue;
      membersCountedTo.setKey(id, seq);
    }
    tables.participantsCount.setKey(id, Math.max(0, count + change));
  }
}

/** Takes the count of a chat's state, which holds all events up to `seq`. */
export function adoptMembersCount(
  world: World,
  chatId: string,
  stateCount: number,
  seq?: bigint,
): void {
  const { membersCountedTo, tables } = world;
  const forumId = uuidToString(tables.chats.get(chatId)?.parentChatId) ?? "";
  // A forum's own count may wait for events that this one holds: then both do.
  const ofForum = tables.participantsCount.get(forumId);
  const countedTo = ofForum === undefined ? seq : membersCountedTo.get(forumId);
  for (const id of withTopics(world, chatId)) {
    tables.participantsCount.setKey(id, ofForum ?? stateCount);
    if (countedTo !== undefined) membersCountedTo.setKey(id, countedTo);
  }
}

/** Events were missed: the count is known again with the chat's next state. */
export function forgetMembersCount(world: World, chatId: string): void {
  for (const id of withTopics(world, chatId)) {
    world.tables.participantsCount.delKey(id);
    world.membersCountedTo.delKey(id);
  }
}
