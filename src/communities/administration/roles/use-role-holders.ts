import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { useCallback, useState } from "react";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { derived } from "@/lib/store/derived";
import { uuidToString } from "@/schema/ids";
import { roleIdsAfter, roleIdsOf, userIdOf } from "../members/member-names";

/** The members who hold each role, by its id. */
export type RoleHolders = ReadonlyMap<string, readonly ChatParticipant[]>;

/** Gone through once for all roles: a chat may have thousands of members. */
export const holdersByRole = ({ stores }: UlmeraClient, chatId: string) =>
  derived((): RoleHolders => {
    const holders = new Map<string, ChatParticipant[]>();
    for (const member of stores.participants.get(chatId) ?? []) {
      for (const roleId of roleIdsOf(member)) {
        const known = holders.get(roleId);
        if (known) known.push(member);
        else holders.set(roleId, [member]);
      }
    }
    return holders;
  });

/**
 * Gives members one role and takes it back. All roles of a member are sent at once, so nothing more
 * can be changed about somebody until the answer is there.
 */
export function useRoleHolders(chatId: string, report: (error: unknown) => void) {
  const { roles } = useChatPermissions(chatId);
  const [busyIds, setBusyIds] = useState<readonly string[]>([]);
  const change = useCallback(
    async (member: ChatParticipant, role: ChatRole, isHeld: boolean) => {
      const userId = userIdOf(member);
      const roleIds = roleIdsAfter(member, roles, new Map([[uuidToString(role.id) ?? "", isHeld]]));
      setBusyIds((ids) => [...ids, userId]);
      await ulmera().chats.assignRoles(chatId, userId, roleIds).catch(report);
      setBusyIds((ids) => ids.filter((id) => id !== userId));
    },
    [chatId, roles, report],
  );
  return { busyIds, change };
}
