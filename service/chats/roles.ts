/*
 * Creates, changes, deletes and assigns the roles of a community chat, and passes on its
 * ownership. The role methods load the chat through requireManaged, let requireHeld compare the
 * rights at stake with the caller's own, and write after that. Their writes run inside
 * changeRights, which compares the holders of two rights before and after and settles what follows
 * for calls, requests and invites. Ownership takes the same path through handOver, which also
 * serves when an owner is gone.
 */
import { create } from "@bufbuild/protobuf";
import {
  type Chat,
  type ChatParticipant,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { stopModerating } from "../calls/moderators";
import { idOf, idsOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, notFound, refuse } from "../core/refusals";
import { nameOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { forgetRequests } from "../invites/settle";
import { notify } from "../notifications/notify";
import {
  memberOf,
  membersWith,
  requireCommunity,
  requireOwner,
  requireRight,
  rightsOf,
} from "./access";
import { withTopics } from "./membership";
import { report } from "./report";

const NAME = 64;

function requireManaged(tx: Transaction, chatId: string, me: string): Chat {
  const chat = requireCommunity(tx, chatId, me);
  requireRight(tx, chat, me, ChatPermission.MANAGE_ROLES);
  return chat;
}

/** Nobody gives or takes rights that they don't hold themselves, be it through a role. */
function requireHeld(
  tx: Transaction,
  chat: Chat,
  me: string,
  changed: readonly ChatPermission[],
): void {
  // Read before the change is written, so a right that this very call would give doesn't count as
  // held yet.
  const held = rightsOf(tx, chat, me);
  const required = changed.find((right) => !held.has(right));
  if (required !== undefined) throw refuse("chat", "permissionDenied", { required });
}

/** What is in one of two lists only. */
const difference = <T>(a: readonly T[], b: readonly T[]): T[] => [
  ...a.filter((item) => !b.includes(item)),
  ...b.filter((item) => !a.includes(item)),
];

export function requireParticipant(tx: Transaction, chat: Chat, userId: string): ChatParticipant {
  const participant = memberOf(tx, chat, userId);
  if (!participant) throw notFound("member");
  return participant;
}

/**
 * Changes who holds which rights, and with them who moderates calls. Links and requests are known to
 * those alone who manage them, so whoever does only from now on is told of all that are open, and whoever
 * no longer does has nothing to answer.
 */
function changeRights(tx: Transaction, chat: Chat, change: () => void): void {
  // Takes the chat as an argument because a transfer replaces the chat record: the second reading
  // must go by the new one.
  const holders = (of: Chat, right: ChatPermission) => new Set(membersWith(tx, of, right));
  // Both sets have to be filled before the change runs, since afterwards the tables no longer tell
  // who held what.
  const before = holders(chat, ChatPermission.MANAGE_INVITES);
  const moderators = holders(chat, ChatPermission.MODERATE_CALL);
  change();
  const chatId = idText(chat.id);
  // The chat passed in still names the former owner after a transfer, so the stored record is read
  // again.
  const changed = tx.tables.chats.get(chatId) ?? chat;
  const now = holders(changed, ChatPermission.MANAGE_INVITES);
  const stillModerate = holders(changed, ChatPermission.MODERATE_CALL);
  for (const userId of moderators) {
    if (!stillModerate.has(userId)) stopModerating(tx, withTopics(tx, chat), userId);
  }
  // If A and B managed invites before and B and C do now, A's requests are forgotten, B is passed
  // over, and C is sent the chat's links and join requests below.
  for (const userId of before) {
    if (!now.has(userId)) forgetRequests(tx, chatId, userId);
  }
  const invites = tx.tables.invites.where(
    "chat = ? AND kind IN ('chatLink', 'chatJoinRequest')",
    chatId,
  );
  for (const onlyFor of now) {
    if (before.has(onlyFor)) continue;
    for (const invite of invites) {
      tx.toChat(chatId, { case: "inviteUpserted", value: { invite } }, { onlyFor });
    }
  }
}

/** Only people own chats: others could never give them back. */
export function mayOwn({ tables }: Transaction, userId: string): boolean {
  // An id without a user gives undefined here and so counts as unable to own.
  const user = tables.users.get(userId);
  return user?.kind === UserKind.HUMAN && !user.deleted;
}

/** Makes a member the owner, in the name of the last one. */
export function handOver(tx: Transaction, chat: Chat, heirId: string): Chat {
  // Doesn't check the heir: callers make sure beforehand that it is a member for whom mayOwn
  // holds. The chat passed in stays as it was, and callers go on with the changed copy that is
  // returned.
  const toUserId = idOf(heirId);
  const changed = { ...chat, ownerUserId: toUserId };
  changeRights(tx, chat, () => {
    tx.tables.chats.put(changed);
    tx.toChat(idText(chat.id), { case: "updated", value: { chat: changed } });
  });
  const value = { toUserId };
  // Takes the sender from the old record, as the changed one already names the heir.
  report(tx, chat, idText(chat.ownerUserId), { case: "ownershipTransferred", value });
  return changed;
}

/** Roles, and who holds them. */
export const roleMethods: Handlers<typeof ChatService> = {
  // Without a role id this makes a role under a new id. With one, the role must already exist in
  // this chat, so callers can't pick ids of their own.
  upsertRole({ tx, me }, request) {
    const chat = requireManaged(tx, idText(request.chatId), me);
    const chatId = idText(chat.id);
    const knownId = idText(request.roleId);
    const known = knownId ? tx.tables.roles.get(chatId, knownId) : undefined;
    if (knownId && !known) throw notFound("role");
    // Rights that stay as they are need not be held: turning a role with rights A and B into one
    // with B and C asks the caller for A and C. For a new role the whole list counts.
    requireHeld(tx, chat, me, difference(known?.permissions ?? [], request.permissions));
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
    const chat = requireManaged(tx, idText(request.chatId), me);
    const chatId = idText(chat.id);
    const roleId = idText(request.roleId);
    const role = tx.tables.roles.get(chatId, roleId);
    if (!role) throw notFound("role");
    // Deleting takes the role's rights from whoever has it, so the caller must hold them all, just
    // as for removing them one by one.
    requireHeld(tx, chat, me, role.permissions);
    changeRights(tx, chat, () => {
      tx.tables.roles.delete(chatId, roleId);
      // Done in the same change as the deletion, so that no member keeps the id of a role that is
      // gone. Members without the role aren't written again, and roleDeleted is the one event sent
      // for all of this.
      for (const participant of tx.tables.participants.where("chat = ?", chatId)) {
        const roleIds = participant.roleIds.filter((id) => idText(id) !== roleId);
        if (roleIds.length < participant.roleIds.length) {
          tx.tables.participants.put({ ...participant, roleIds });
        }
      }
      tx.toChat(chatId, { case: "roleDeleted", value: { roleId: request.roleId } });
    });
    return {};
  },

  assignRoles({ tx, me }, request) {
    const chat = requireManaged(tx, idText(request.chatId), me);
    const chatId = idText(chat.id);
    const userId = idText(request.userId);
    const before = requireParticipant(tx, chat, userId);
    // The request holds the member's whole new list, not additions: a role that is left out is
    // taken away, and an empty list takes all of them.
    const roleIds = [...new Set(request.roleIds.map(idText))];
    if (!roleIds.every((id) => tx.tables.roles.has(chatId, id))) throw notFound("role");
    // Going from roles 1 and 2 to 2 and 3 gives 1 and 3, so the caller must hold the rights of
    // both the role taken and the role given. Role 2 isn't looked at.
    const changedRoles = difference(before.roleIds.map(idText), roleIds);
    const given = changedRoles.flatMap((id) => tx.tables.roles.get(chatId, id)?.permissions ?? []);
    requireHeld(tx, chat, me, given);
    const participant = { ...before, roleIds: idsOf(roleIds) };
    changeRights(tx, chat, () => {
      tx.tables.participants.put(participant);
      tx.toChat(chatId, { case: "participantUpdated", value: { participant } });
    });
    const held = new Set(before.roleIds.map(idText));
    // A list that merely shrinks or changes its order notifies nobody, and neither does giving a
    // role to oneself. Several new roles make one notification.
    if (userId !== me && roleIds.some((id) => !held.has(id))) {
      const kind = NotificationKind.ROLE_ASSIGNED;
      notify(tx, userId, { kind, chatId: chat.id, actorUserIds: idsOf([me]) });
    }
    return { participant };
  },

  transferOwnership({ tx, me }, request) {
    const chat = requireCommunity(tx, idText(request.chatId), me);
    requireOwner(chat, me);
    const heirId = idText(requireParticipant(tx, chat, idText(request.toUserId)).userId);
    // Handing a chat to its present owner succeeds without a write or an event.
    if (heirId === me) return { chat };
    if (!mayOwn(tx, heirId)) throw invalid("only a person can own a chat");
    return { chat: handOver(tx, chat, heirId) };
  },
};
