import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { uuidToString } from "@/schema/ids";
import { roleIdsAfter, userIdOf } from "../members/member-names";

/**
 * Gives members one role and takes it back. All roles of a member are sent at once, so nothing more
 * can be changed about somebody until the answer is there.
 */
export function useRoleHolders(chatId: string, report: (error: unknown) => void) {
  const { roles } = useChatPermissions(chatId);
  const [busyIds, setBusyIds] = useState<readonly string[]>([]);
  const change = async (member: ChatParticipant, role: ChatRole, isHeld: boolean) => {
    const userId = userIdOf(member);
    const roleIds = roleIdsAfter(member, roles, new Map([[uuidToString(role.id) ?? "", isHeld]]));
    setBusyIds((ids) => [...ids, userId]);
    await ulmera().chats.assignRoles(chatId, userId, roleIds).catch(report);
    setBusyIds((ids) => ids.filter((id) => id !== userId));
  };
  return { busyIds, change };
}
