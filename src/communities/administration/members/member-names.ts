import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { uuidToString } from "@/schema/ids";
import { holdsSought } from "@/text/holds-sought";
import { userLabel } from "@/text/names";
import type { RecordsById } from "@/text/records";

export const userIdOf = ({ userId }: ChatParticipant): string => uuidToString(userId) ?? "";

export const roleIdsOf = ({ roleIds }: ChatParticipant): readonly string[] =>
  roleIds.flatMap((id) => uuidToString(id) ?? []);

/**
 * All roles of a member once some are given or taken. The member's own list may still name roles that
 * the chat has no more, and the service refuses those.
 */
export const roleIdsAfter = (
  member: ChatParticipant,
  roles: readonly ChatRole[],
  changes: ReadonlyMap<string, boolean>,
): readonly string[] => {
  const held = roleIdsOf(member);
  const ids = roles.flatMap(({ id }) => uuidToString(id) ?? []);
  return ids.filter((id) => changes.get(id) ?? held.includes(id));
};

/** What the chat calls a member. */
export const memberName = ({ nickname }: ChatParticipant, user: User | undefined): string =>
  nickname || userLabel(user);

/** The person as the chat knows them: under another name they are verified all the same. */
export const asNamedInChat = ({ nickname }: ChatParticipant, user: User | undefined) =>
  nickname && user ? { ...user, displayName: nickname, handle: "" } : user;

/** The members whose names hold what was typed. */
export function searchMembers(
  members: readonly ChatParticipant[],
  users: RecordsById<User>,
  typed: string,
): readonly ChatParticipant[] {
  const query = typed.trim();
  if (query === "") return members;
  return members.filter((member) => {
    const user = users.get(userIdOf(member));
    const names = [userLabel(user), member.nickname, user?.handle].filter(Boolean);
    return holdsSought(names.join(" "), query);
  });
}

/** Nobody else could give the chat on to somebody. */
export const canOwnChat = (user: User | undefined): boolean =>
  user?.kind === UserKind.HUMAN && !user.deleted;
