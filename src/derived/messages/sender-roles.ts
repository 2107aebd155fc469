import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";
import { communityIdOf } from "../chats/permissions";
import { topRole } from "../chats/roles";
import { derivedByKey, perClient } from "../per-client";

/** By person: the role that stands beside their name in a chat. */
export type SenderRoles = ReadonlyMap<string, ChatRole>;

/** By chat: worked out once for all messages of its members. */
export const senderRoles = perClient((stores) =>
  derivedByKey((chatId): SenderRoles => {
    const chat = stores.chats.get(chatId);
    const ruledId = communityIdOf(chat) ?? chatId;
    const roles = stores.chatRoles.get(ruledId) ?? [];
    const shown = new Map<string, ChatRole>();
    if (roles.length === 0) return shown;
    for (const { userId, roleIds } of stores.participants.get(ruledId) ?? []) {
      const id = uuidToString(userId);
      const role = topRole(
        roleIds.flatMap((roleId) => uuidToString(roleId) ?? []),
        roles,
      );
      if (id !== null && role) shown.set(id, role);
    }
    return shown;
  }),
);
