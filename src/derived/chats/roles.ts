import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";

/** A role's colour is a place in this list, counted from 1; 0 is none. */
export const ROLE_COLORS = [
  "#E74C3C",
  "#E67E22",
  "#F1C40F",
  "#2ECC71",
  "#1ABC9C",
  "#3498DB",
  "#9B59B6",
  "#E91E63",
  "#FF7043",
  "#CDDC39",
  "#009688",
  "#00BCD4",
  "#5865F2",
  "#607D8B",
] as const;

export const roleColor = (place: number | undefined): string | undefined =>
  place && place > 0 ? ROLE_COLORS[(place - 1) % ROLE_COLORS.length] : undefined;

export function rolesByIds(
  roleIds: readonly string[],
  roles: readonly ChatRole[],
): readonly ChatRole[] {
  return roles.filter(({ id }) => roleIds.includes(uuidToString(id) ?? ""));
}

/** The roles to show of somebody: those with a colour first, then those that may do more. */
export const sortedRolesOf = (
  roleIds: readonly string[],
  roles: readonly ChatRole[],
  limit?: number,
): readonly ChatRole[] =>
  rolesByIds(roleIds, roles)
    .toSorted(
      (a, b) =>
        Number(b.color !== 0) - Number(a.color !== 0) ||
        b.permissions.length - a.permissions.length,
    )
    .slice(0, limit);

export const topRole = (
  roleIds: readonly string[],
  roles: readonly ChatRole[],
): ChatRole | undefined => sortedRolesOf(roleIds, roles, 1)[0];

/** The colour that a member's name is written in. */
export const topRoleColor = (
  roleIds: readonly string[],
  roles: readonly ChatRole[],
): string | undefined => roleColor(topRole(roleIds, roles)?.color);
