/*
 * Serves the calls by which people invite each other, ask to join or ask for a direct chat, and
 * the two calls that answer them. Sending ends in the invitations module, which stores the invite
 * and tells those concerned; answering loads it by id and goes by its kind. Accepting is narrow:
 * the receiver of an invitation or direct chat request, or a manager for a join request. Declining
 * is wider, and also serves to take back an invitation or revoke a link.
 */
import { type Chat, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { JoinMethod } from "@proto/ulmera/v1/domain/timeline_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import {
  requireChat,
  requireCommunity,
  requireMember,
  requireRight,
  rightsOf,
} from "../chats/access";
import { join, requirePublic } from "../chats/joining";
import { findDirectChat, openDirectChat } from "../chats/membership";
import { idsOf, idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { invalid, notFound, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { notify } from "../notifications/notify";
import { hasBlocked } from "../people/privacy";
import { relationTo } from "../people/relations";
import {
  findDmRequest,
  inviteToChat,
  requestDirectChat,
  requestToJoin,
  requirePolicy,
} from "./invitations";
import { forgetInvitations } from "./patience";
import { settleInvite } from "./settle";

/** Invitations and requests between people, and their answers. */
export const invitationMethods: Handlers<typeof InviteService> = {
  inviteUser({ tx, me }, { chatId, userId, message }) {
    const chat = requireCommunity(tx, idText(chatId), me);
    return { invite: inviteToChat(tx, chat, me, idText(userId), message) };
  },

  requestJoin({ tx, me }, { chatId, message }) {
    const chat = requirePublic(tx, idText(chatId), me);
    // An open chat takes requests too; under INVITE_ONLY the call is refused.
    requirePolicy(chat, JoinPolicy.OPEN, JoinPolicy.REQUEST);
    return { invite: requestToJoin(tx, chat, me, message) };
  },

  requestDm({ tx, me }, { userId, message }) {
    const otherId = idText(userId);
    const other = tx.tables.users.get(otherId);
    if (!other) throw notFound("user");
    if (otherId === me) throw invalid("that is the caller");
    const known = findDirectChat(tx, me, otherId);
    // A chat that exists is returned before the checks for deletion, blocking and privacy, so
    // those stop only new ones.
    if (known) return { chat: known };
    if (other.deleted) throw notFound("user");
    if (hasBlocked(tx, otherId, me)) throw refuse("user", "blocked");
    const { canDm, dmInstant } = relationTo(tx, me, otherId);
    // Who has asked for the same themselves gets their answer by it.
    if (dmInstant || findDmRequest(tx, otherId, me)) {
      return { chat: openDirectChat(tx, me, otherId) };
    }
    // Must follow the look for a request from the other side: that request opens the chat even
    // where canDm is false.
    if (!canDm) throw refuse("user", "privacyRestricted", { rule: PrivacyAudience.NOBODY });
    return { invite: requestDirectChat(tx, me, otherId, message) };
  },

  acceptInvite(call, request) {
    const invite = requireInvite(call.tx, request.inviteId);
    return { chat: accept(call, invite) };
  },

  declineInvite({ tx, me }, request) {
    const invite = requireInvite(tx, request.inviteId);
    // The same answer as for an unknown id, so outsiders don't learn that the invite exists.
    if (!mayEnd(tx, invite, me)) throw notFound("invite");
    settleInvite(tx, invite);
    return {};
  },
};

function requireInvite(tx: Transaction, id: Uuid | undefined): Invite {
  const invite = tx.tables.invites.get(idText(id));
  if (!invite) throw notFound("invite");
  return invite;
}

/** Answers the chat that the caller got into; a manager who lets somebody else in goes nowhere. */
function accept({ tx, me }: Call, { kind }: Invite): Chat | undefined {
  switch (kind.case) {
    case "chatInvite": {
      // Leads to the notFound at the end; the sender can't accept in the receiver's place either.
      if (idText(kind.value.toUserId) !== me) break;
      const chat = requireChat(tx, idText(kind.value.chatId));
      join(tx, chat, me, JoinMethod.INVITE_ACCEPTED);
      forgetInvitations(tx, idText(kind.value.fromUserId), me);
      return chat;
    }
    case "dmRequest":
      if (idText(kind.value.toUserId) !== me) break;
      return openDirectChat(tx, me, idText(kind.value.fromUserId));
    case "chatJoinRequest": {
      const chat = requireMember(tx, idText(kind.value.chatId), me);
      requireRight(tx, chat, me, ChatPermission.MANAGE_INVITES);
      // The sender of the request joins, not the caller, who only approves it.
      const userId = idText(kind.value.fromUserId);
      join(tx, chat, userId, JoinMethod.REQUEST_APPROVED);
      notify(tx, userId, {
        kind: NotificationKind.JOIN_APPROVED,
        chatId: chat.id,
        actorUserIds: idsOf([me]),
        snippet: chat.title,
      });
      // A break would run into the notFound below, although the person has just joined.
      return undefined;
    }
  }
  throw notFound("invite");
}

/** Whoever sent, got or manages an invitation, request or link may end it. */
function mayEnd(tx: Transaction, { kind }: Invite, userId: string): boolean {
  // Without a kind there is no value, and the "in" tests below would throw on undefined.
  if (!kind.value) return false;
  const people = [
    "fromUserId" in kind.value ? kind.value.fromUserId : undefined,
    "toUserId" in kind.value ? kind.value.toUserId : undefined,
  ];
  if (people.some((id) => idText(id) === userId)) return true;
  // A direct chat request names no chat, so its two people alone may end it.
  if (!("chatId" in kind.value)) return false;
  const chat = requireChat(tx, idText(kind.value.chatId));
  // Links name neither sender nor receiver, so this right alone decides about them.
  return rightsOf(tx, chat, userId).has(ChatPermission.MANAGE_INVITES);
}
