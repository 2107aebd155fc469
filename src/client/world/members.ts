import { equals } from "@bufbuild/protobuf";
import { type ChatParticipant, ChatParticipantSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";

/** The members of a chat, as far as they are loaded. */
export type Members = readonly ChatParticipant[];

/** By list: where each person stands. Ten thousand members come page by page, or one by one. */
const placesByList = new WeakMap<Members, Map<string, number>>();

function placesIn(members: Members): Map<string, number> {
  const known = placesByList.get(members);
  if (known) return known;
  const places = new Map<string, number>();
  for (const [place, { userId }] of members.entries())
    places.set(uuidToString(userId) ?? "", place);
  placesByList.set(members, places);
  return places;
}

/** −1 for somebody who isn't in the list. */
export const placeOf = (members: Members, userId: string): number =>
  placesIn(members).get(userId) ?? -1;

/**
 * The list with these rows: in the places of older ones, and at the end for new people. It is the
 * same list when nothing changed.
 */
export function withMembers(members: Members, rows: Iterable<ChatParticipant>): Members {
  const places = placesIn(members);
  let changed: ChatParticipant[] | undefined;
  for (const row of rows) {
    const userId = uuidToString(row.userId);
    if (userId === null) continue;
    const place = places.get(userId) ?? (changed ?? members).length;
    const known = (changed ?? members)[place];
    if (known && equals(ChatParticipantSchema, known, row)) continue;
    changed ??= [...members];
    changed[place] = row;
    places.set(userId, place);
  }
  if (!changed) return members;
  // Nobody asks the old list any more.
  placesByList.delete(members);
  placesByList.set(changed, places);
  return changed;
}
