import { create } from "@bufbuild/protobuf";
import {
  type Chat,
  type ChatParticipant,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idOf, idsOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, notFound } from "../core/refusals";
import { nameOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { notify } from "../notifications/notify";
import { memberOf, membersWith, requireCommunity, requireOwner, requireRight } from "./access";
import { report } from "./report";

const NAME = 64;

function requireManaged(tx: Transaction, chatId: string, me: string): Chat {
  const chat = requireCommunity(tx, chatId, me);
  requireRight(tx, chat, me, ChatPermission.MANAGE_ROLES);
  return chat;
}

export function requireParticipant(tx: Transaction, chat: Chat, userId: string): ChatParticipant {
  const participant = memberOf(tx, chat, userId);
  if (!participant) throw notFound("member");
  return participant;
}

/**
 * Changes who holds which rights. Links and requests are known to those alone who manage them, so
 * whoever does only from now on is told of all that are open.
 */
function changeRights(tx: Transaction, chat: Chat, change: () => void): void {
  const before = new Set(membersWith(tx, chat, ChatPermission.MANAGE_INVITES));
  change();
  const chatId = idText(chat.id);
  const now = membersWith(tx, tx.tables.chats.get(chatId) ?? chat, ChatPermission.MANAGE_INVITES);
  const invites = tx.tables.invites.where(
    "chat = ? AND kind IN ('chatLink', 'chatJoinRequest')",
    chatId,
  );
  for (const onlyFor of now.filter((userId) => !before.has(userId))) {
    for (const invite of invites) {
      tx.toChat(chatId, { case: "inviteUpserted", value: { invite } }, { onlyFor });
    }
  }
}

/** Roles, and who holds them. */
export const roleMethods: Handlers<typeof ChatService> = {
  upsertRole({ tx, me }, request) {
    const chat = requireManaged(tx, idText(request.chatId), me);
    const chatId = idText(chat.id);
    const knownId = idText(request.roleId);
    if (knownId && !tx.tables.roles.has(chatId, knownId)) throw notFound("role");
    if (request.color < 0) throw invalid("no such colour");
    const role = create(ChatRoleSchema, {
      id: idOf(knownId || tx.newId()),
      name: nameOf(request.name, NAME),
      color: request.color,
      mentionable: request.mentionable,
      permissions: [...new Set(request.permissions)],
    });
    changeRights(tx, chat, () => {
      tx.tables.roles.put(role, chatId);
      tx.toChat(chatId, { case: "roleUpserted", value: { role } });
    });
    return { role };
  },

  deleteRole({ tx, me }, request) {
    const chatId = idText(requireManaged(tx, idText(request.chatId), me).id);
    const roleId = idText(request.roleId);
    if (!tx.tables.roles.delete(chatId, roleId)) throw notFound("role");
    for (const participant of tx.tables.participants.where("chat = ?", chatId)) {
      const roleIds = participant.roleIds.filter((id) => idText(id) !== roleId);
      if (roleIds.length < participant.roleIds.length) {
        tx.tables.participants.put({ ...participant, roleIds });
      }
    }
    tx.toChat(chatId, { case: "roleDeleted", value: { roleId: request.roleId } });
    return {};
  },

  assignRoles({ tx, me }, request) {
    const chat = requireManaged(tx, idText(request.chatId), me);
    const chatId = idText(chat.id);
    const userId = idText(request.userId);
    const before = requireParticipant(tx, chat, userId);
    const roleIds = [...new Set(request.roleIds.map(idText))];
    if (!roleIds.every((id) => tx.tables.roles.has(chatId, id))) throw notFound("role");
    const participant = { ...before, roleIds: idsOf(roleIds) };
    changeRights(tx, chat, () => {
      tx.tables.participants.put(participant);
      tx.toChat(chatId, { case: "participantUpdated", value: { participant } });
    });
    const held = new Set(before.roleIds.map(idText));
    if (userId !== me && roleIds.some((id) => !held.has(id))) {
      const kind = NotificationKind.ROLE_ASSIGNED;
      notify(tx, userId, { kind, chatId: chat.id, actorUserIds: idsOf([me]) });
    }
    return { participant };
  },

  transferOwnership({ tx, me }, request) {
    const chat = requireCommunity(tx, idText(request.chatId), me);
    requireOwner(chat, me);
    const { userId: toUserId } = requireParticipant(tx, chat, idText(request.toUserId));
    if (idText(toUserId) === me) return { chat };
    const changed = { ...chat, ownerUserId: toUserId };
    changeRights(tx, chat, () => {
      tx.tables.chats.put(changed);
      tx.toChat(idText(chat.id), { case: "updated", value: { chat: changed } });
    });
    report(tx, chat, me, { case: "ownershipTransferred", value: { toUserId } });
    return { chat: changed };
  },
};
