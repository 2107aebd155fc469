import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { type Invite, InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { dayMs } from "@/lib/durations";
import { isBanned, isMember, membersWith } from "../chats/access";
import { idOf, idsOf, idText } from "../core/ids";
import { notFound, refuse } from "../core/refusals";
import { textOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { notify } from "../notifications/notify";
import { hasBlocked, requireAllowed } from "../people/privacy";
import { countInvitation } from "./patience";
import { forManagers } from "./settle";

type Kind = NonNullable<MessageInitShape<typeof InviteSchema>["kind"]>;

/** An invitation or request that nobody answers ends by itself. */
const LIFETIME_MS = 30 * dayMs;
const MESSAGE = 1000;

function makeInvite(tx: Transaction, kind: Kind, message: string): Invite {
  return create(InviteSchema, {
    id: idOf(tx.newId()),
    kind,
    message: textOf(message, MESSAGE),
    expiresAtMs: BigInt(tx.now + LIFETIME_MS),
  });
}

function notifyOfInvite(
  tx: Transaction,
  userIds: readonly string[],
  fromId: string,
  invite: Invite,
  chat?: Chat,
): void {
  for (const userId of userIds) {
    notify(tx, userId, {
      kind: NotificationKind.INVITE,
      actorUserIds: idsOf([fromId]),
      chatId: chat?.id,
      snippet: chat?.title,
      invite,
    });
  }
}

/** Stores what one person sends to another one. It stands in both bells until it is answered. */
function sendToPerson(
  tx: Transaction,
  fromId: string,
  toId: string,
  invite: Invite,
  chat?: Chat,
): Invite {
  countInvitation(tx, fromId, toId);
  tx.tables.invites.put(invite);
  tx.toUser(toId, { case: "inviteReceived", value: { invite } });
  notifyOfInvite(tx, [toId, fromId], fromId, invite, chat);
  return invite;
}

/** Invites a person into a chat. The same invitation, still open, is not sent twice. */
export function inviteToChat(
  tx: Transaction,
  chat: Chat,
  fromId: string,
  toId: string,
  message = "",
): Invite {
  const value = { chatId: chat.id, fromUserId: idOf(fromId), toUserId: idOf(toId) };
  const invite = makeInvite(tx, { case: "chatInvite", value }, message);
  // Clients add people one by one and repeat the whole list after a failure.
  if (isMember(tx, chat, toId)) return { ...invite, expiresAtMs: BigInt(tx.now) };
  const user = tx.tables.users.get(toId);
  if (user?.kind !== UserKind.HUMAN || user.deleted) throw notFound("user");
  const known = tx.tables.invites.first(
    "chat = ? AND kind = 'chatInvite' AND sender = ? AND receiver = ?",
    idText(chat.id),
    fromId,
    toId,
  );
  if (known) return known;
  if (isBanned(tx, chat, toId)) throw refuse("chat", "banned");
  if (hasBlocked(tx, toId, fromId)) throw refuse("user", "blocked");
  requireAllowed(tx, toId, "privacyInvites", fromId);
  return sendToPerson(tx, fromId, toId, invite, chat);
}

/** Asks for a direct chat with somebody who doesn't let everybody write at once. */
export function requestDirectChat(
  tx: Transaction,
  fromId: string,
  toId: string,
  message: string,
): Invite {
  const known = findDmRequest(tx, fromId, toId);
  if (known) return known;
  const value = { fromUserId: idOf(fromId), toUserId: idOf(toId) };
  return sendToPerson(tx, fromId, toId, makeInvite(tx, { case: "dmRequest", value }, message));
}

export const findDmRequest = (tx: Transaction, fromId: string, toId: string): Invite | undefined =>
  tx.tables.invites.first("kind = 'dmRequest' AND sender = ? AND receiver = ?", fromId, toId);

/** Asks those who manage a chat's invites to let a person in. */
export function requestToJoin(
  tx: Transaction,
  chat: Chat,
  userId: string,
  message: string,
): Invite {
  const known = findJoinRequest(tx, idText(chat.id), userId);
  if (known) return known;
  countInvitation(tx, userId, idText(chat.id));
  const value = { chatId: chat.id, fromUserId: idOf(userId) };
  const invite = makeInvite(tx, { case: "chatJoinRequest", value }, message);
  tx.tables.invites.put(invite);
  tx.toChat(idText(chat.id), { case: "inviteUpserted", value: { invite } }, forManagers);
  notifyOfInvite(tx, membersWith(tx, chat, forManagers.needs), userId, invite, chat);
  return invite;
}

export const findJoinRequest = (
  tx: Transaction,
  chatId: string,
  userId: string,
): Invite | undefined =>
  tx.tables.invites.first("chat = ? AND kind = 'chatJoinRequest' AND sender = ?", chatId, userId);

/** Refuses a way into the chat that its join policy closes. */
export function requirePolicy(chat: Chat, ...open: JoinPolicy[]): void {
  const policy = chat.joinPolicy || JoinPolicy.OPEN;
  if (!open.includes(policy)) throw refuse("invite", "joinPolicyRestricted", { policy });
}
