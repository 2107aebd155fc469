import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";
import type { World } from "../world";

/*
 * Lists of members come from the service a page at a time. An event changes a list that is there
 * and never begins one, which would look like the whole list.
 */

const placeOf = (members: readonly ChatParticipant[] | undefined, userId: string | null): number =>
  members?.findIndex((member) => uuidToString(member.userId) === userId) ?? -1;

export function addParticipant(world: World, chatId: string, participant: ChatParticipant): void {
  const members = world.tables.participants.get(chatId);
  if (!members || placeOf(members, uuidToString(participant.userId)) >= 0) return;
  world.tables.participants.setKey(chatId, [...members, participant]);
}

export function updateParticipant(
  world: World,
  chatId: string,
  participant: ChatParticipant,
): void {
  const members = world.tables.participants.get(chatId);
  const place = placeOf(members, uuidToString(participant.userId));
  if (members && place >= 0) {
    world.tables.participants.setKey(chatId, members.with(place, participant));
  }
}

export function removeParticipant(world: World, chatId: string, userId: string): void {
  const members = world.tables.participants.get(chatId);
  const place = placeOf(members, userId);
  if (members && place >= 0) {
    world.tables.participants.setKey(chatId, members.toSpliced(place, 1));
  }
}
