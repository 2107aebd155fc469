import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import type { UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

/** By person: what the user may do with them, as far as somebody asked. */
export const dmRelations = new TableStore<UserRelation>();

export function setDmRelation(
  userId: string | null | undefined,
  relation: UserRelation | null | undefined,
): void {
  if (userId && relation) dmRelations.setKey(userId, relation);
}

/** One person waits for the other's permission to write. */
export const hasDmRequest = (
  invites: Iterable<Invite>,
  fromUserId: string,
  toUserId: string,
): boolean =>
  [...invites].some(
    ({ kind }) =>
      kind.case === "dmRequest" &&
      uuidToString(kind.value.fromUserId) === fromUserId &&
      uuidToString(kind.value.toUserId) === toUserId,
  );

export type DmRelationState = "blocked" | "restricted" | "requested" | "request" | "write";

/** What a profile offers in place of "write a message". */
export function dmRelationState(known: {
  relation?: UserRelation | null;
  blocked: boolean;
  requested: boolean;
}): DmRelationState {
  const { relation, blocked, requested } = known;
  if (blocked || relation?.blockedByMe) return "blocked";
  if (relation && !relation.canDm) return "restricted";
  if (requested) return "requested";
  return relation && !relation.dmInstant ? "request" : "write";
}
