import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { uuidToString } from "@/schema/ids";
import { holdsSought } from "@/text/holds-sought";
import type { RecordsById } from "@/text/records";

/** The members whose names hold the query. All of them for an empty one. */
export function findMembers(
  members: readonly ChatParticipant[],
  users: RecordsById<User>,
  query: string,
): readonly ChatParticipant[] {
  if (query === "") return members;
  return members.filter(({ userId, nickname = "" }) => {
    const { displayName = "", handle = "" } = users.get(uuidToString(userId) ?? "") ?? {};
    return holdsSought(`${displayName} ${handle} ${nickname}`, query);
  });
}
