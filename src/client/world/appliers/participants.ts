import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";
import { placeOf, withMembers } from "../members";
import type { World } from "../world";

/*
 * Lists of members come from the service a page at a time. An event changes a list that is there
 * and never begins one, which would look like the whole list.
 */

export function addParticipant({ tables }: World, chatId: string, participant: ChatParticipant) {
  const members = tables.participants.get(chatId);
  if (!members || placeOf(members, uuidToString(participant.userId) ?? "") >= 0) return;
  tables.participants.setKey(chatId, withMembers(members, [participant]));
}

export function updateParticipant({ tables }: World, chatId: string, participant: ChatParticipant) {
  const members = tables.participants.get(chatId);
  if (!members || placeOf(members, uuidToString(participant.userId) ?? "") < 0) return;
  tables.participants.setKey(chatId, withMembers(members, [participant]));
}

export function removeParticipant({ tables }: World, chatId: string, userId: string): void {
  const members = tables.participants.get(chatId);
  const place = members ? placeOf(members, userId) : -1;
  if (members && place >= 0) tables.participants.setKey(chatId, members.toSpliced(place, 1));
}
