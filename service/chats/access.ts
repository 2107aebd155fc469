import {
  type Chat,
  ChatKind,
  type ChatParticipant,
  ChatPermission,
} from "@proto/ulmera/v1/domain/chat_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { idText } from "../core/ids";
import { invalid, notFound, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";

const everyRight: ReadonlySet<ChatPermission> = new Set(
  Object.values(ChatPermission).filter((right): right is ChatPermission => Number(right) > 0),
);
const rightsInDirect: ReadonlySet<ChatPermission> = new Set([
  ChatPermission.PIN_MESSAGES,
  ChatPermission.MANAGE_MESSAGES,
  ChatPermission.MANAGE_EVENTS,
  ChatPermission.POST_MESSAGES,
]);

export function requireChat(tx: Transaction, chatId: string): Chat {
  const chat = tx.tables.chats.get(chatId);
  if (!chat) throw notFound("chat");
  return chat;
}

/** The chat whose members, roles, bans and owner count: a topic uses its forum's. */
export function rootOf(tx: Transaction, chat: Chat): Chat {
  return chat.parentChatId ? requireChat(tx, idText(chat.parentChatId)) : chat;
}

export function memberOf(tx: Transaction, chat: Chat, userId: string): ChatParticipant | undefined {
  return tx.tables.participants.get(idText(rootOf(tx, chat).id), userId);
}

export const isMember = (tx: Transaction, chat: Chat, userId: string): boolean =>
  memberOf(tx, chat, userId) !== undefined;

export const isOwner = (tx: Transaction, chat: Chat, userId: string): boolean =>
  idText(rootOf(tx, chat).ownerUserId) === userId;

export const isBanned = (tx: Transaction, chat: Chat, userId: string): boolean =>
  tx.tables.bans.has(idText(rootOf(tx, chat).id), userId);

const outsider = (tx: Transaction, chat: Chat, userId: string) =>
  refuse("chat", isBanned(tx, chat, userId) ? "banned" : "notParticipant");

export function requireMember(tx: Transaction, chatId: string, userId: string): Chat {
  const chat = requireChat(tx, chatId);
  if (!isMember(tx, chat, userId)) throw outsider(tx, chat, userId);
  return chat;
}

/** The chats that people join and manage together, unlike direct and saved ones and topics. */
const communities = new Set([ChatKind.GROUP, ChatKind.CHANNEL, ChatKind.FORUM]);

export const isCommunity = ({ kind }: Pick<Chat, "kind">): boolean => communities.has(kind);

/** A group, channel or forum that the person belongs to. */
export function requireCommunity(tx: Transaction, chatId: string, userId: string): Chat {
  const chat = requireMember(tx, chatId, userId);
  if (!isCommunity(chat)) throw invalid("only for groups, channels and forums");
  return chat;
}

/** The chat of a timeline, or of the call that the timeline belongs to. */
export function chatOfTimeline(tx: Transaction, timelineId: string): Chat {
  const row = tx.database.one<{ chat: string }>(
    "SELECT chat FROM timelines WHERE id = ?",
    timelineId,
  );
  if (!row) throw notFound("timeline");
  return requireChat(tx, row.chat);
}

/** Whether the person is in the call that this timeline belongs to: then it may be read as well. */
function isInItsCall(tx: Transaction, timelineId: string, userId: string): boolean {
  const call = tx.tables.calls.first("timeline = ?", timelineId);
  return call !== undefined && tx.tables.callParticipants.has(idText(call.id), userId);
}

const isInside = (tx: Transaction, chat: Chat, timelineId: string, userId: string): boolean =>
  isMember(tx, chat, userId) || isInItsCall(tx, timelineId, userId);

/** Guests of a call have no account, and see nothing but that call. */
export const isGuest = ({ tables }: Transaction, userId: string): boolean =>
  tables.users.get(userId)?.kind === UserKind.GUEST;

/**
 * Who isn't banned reads a chat with a handle without being in it; but what is written in its calls
 * stays among those who were there.
 */
export function mayRead(tx: Transaction, timelineId: string, userId: string): boolean {
  const chat = chatOfTimeline(tx, timelineId);
  if (isInside(tx, chat, timelineId, userId)) return true;
  const isOfCall = timelineId !== idText(chat.timelineId);
  const isPublic = !isOfCall && rootOf(tx, chat).handle !== "";
  return isPublic && !isBanned(tx, chat, userId) && !isGuest(tx, userId);
}

export function requireReader(tx: Transaction, timelineId: string, userId: string): Chat {
  const chat = chatOfTimeline(tx, timelineId);
  if (!mayRead(tx, timelineId, userId)) throw outsider(tx, chat, userId);
  return chat;
}

/** A member of the timeline's chat, or somebody in its call. */
export function requireWriter(tx: Transaction, timelineId: string, userId: string): Chat {
  const chat = chatOfTimeline(tx, timelineId);
  if (!isInside(tx, chat, timelineId, userId)) throw outsider(tx, chat, userId);
  return chat;
}

export function rightsOf(tx: Transaction, chat: Chat, userId: string): ReadonlySet<ChatPermission> {
  const member = memberOf(tx, chat, userId);
  if (!member) return new Set();
  if (chat.kind === ChatKind.DIRECT) return rightsInDirect;
  if (chat.kind === ChatKind.SAVED || isOwner(tx, chat, userId)) return everyRight;
  const root = rootOf(tx, chat);
  const held = new Set(member.roleIds.map(idText));
  const roles = tx.tables.roles.where("chat = ?", idText(root.id));
  return new Set(
    roles.filter((role) => held.has(idText(role.id))).flatMap((role) => role.permissions),
  );
}

export function requireRight(
  tx: Transaction,
  chat: Chat,
  userId: string,
  required: ChatPermission,
): void {
  if (!rightsOf(tx, chat, userId).has(required)) {
    throw refuse("chat", "permissionDenied", { required });
  }
}

export function requireOwner(chat: Chat, userId: string): void {
  if (idText(chat.ownerUserId) !== userId) throw refuse("chat", "permissionDenied");
}

/** The members of the chat, or of the topic's forum. */
export function memberIds(tx: Transaction, chat: Chat): string[] {
  return tx.database
    .all<{ user: string }>(
      "SELECT user FROM participants WHERE chat = ? ORDER BY user",
      idText(rootOf(tx, chat).id),
    )
    .map(({ user }) => user);
}

/** The members who hold a right, be it as the owner. */
export function membersWith(tx: Transaction, chat: Chat, right: ChatPermission): string[] {
  const root = rootOf(tx, chat);
  const chatId = idText(root.id);
  const roles = tx.tables.roles
    .where("chat = ?", chatId)
    .filter(({ permissions }) => permissions.includes(right));
  const granting = new Set(roles.map(({ id }) => idText(id)));
  const holders =
    granting.size === 0
      ? []
      : tx.tables.participants
          .where("chat = ?", chatId)
          .filter(({ roleIds }) => roleIds.some((id) => granting.has(idText(id))));
  const ids = [root.ownerUserId, ...holders.map(({ userId }) => userId)].map(idText);
  return [...new Set(ids)].filter(Boolean);
}
