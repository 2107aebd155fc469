import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { isMember, mayRead } from "../chats/access";
import { idsOf, idText } from "../core/ids";
import { shortened } from "../core/shortened";
import type { Transaction } from "../core/transaction";
import { notify, putNotification, removeNotifications } from "../notifications/notify";
import { mentionedIn } from "./mentions";
import { tellReadState } from "./read-state";

/** A few words of the message; its title when it is a poll or a to-do list. */
function snippetOf(tx: Transaction, { timelineId, msgId, text }: Message): string {
  const key = [idText(timelineId), msgId] as const;
  const title = () =>
    tx.tables.polls.get(...key)?.question?.text ?? tx.tables.todos.get(...key)?.title?.text;
  return shortened(text?.text || title() || "", 200);
}

/** A notification names the timeline only when it isn't the chat's own. */
const otherTimeline = (chat: Chat, { timelineId }: Message) =>
  idText(chat.timelineId) === idText(timelineId) ? undefined : timelineId;

/** What every notification about a message says. */
const about = (tx: Transaction, chat: Chat, message: Message) => ({
  chatId: chat.id,
  timelineId: otherTimeline(chat, message),
  msgId: message.msgId,
  snippet: snippetOf(tx, message),
});

/**
 * Tells those whom a new message mentions, and the author of what it answers. One message rings once
 * for a person: a mention says more than a reply.
 */
export function notifyOfMessage(
  tx: Transaction,
  chat: Chat,
  message: Message,
  answered: Message | undefined,
): void {
  const senderId = idText(message.senderUserId);
  const timelineId = idText(message.timelineId);
  const fields = { ...about(tx, chat, message), actorUserIds: idsOf([senderId]) };
  const mentioned = mentionedIn(tx, chat, message.text).filter((id) => id !== senderId);
  for (const userId of mentioned) {
    tx.database.run(
      "INSERT INTO mentions (user, timeline, message) VALUES (?, ?, ?)",
      userId,
      timelineId,
      message.msgId,
    );
    tellReadState(tx, userId, timelineId);
    notify(tx, userId, { ...fields, kind: NotificationKind.MENTION });
  }
  const authorId = idText(answered?.senderUserId);
  if (!authorId || authorId === senderId || mentioned.includes(authorId)) return;
  if (isMember(tx, chat, authorId)) {
    notify(tx, authorId, { ...fields, kind: NotificationKind.REPLY });
  }
}

/** Notifications about a message, with those who have them. */
function notificationsAbout(tx: Transaction, chat: Chat, message: Message) {
  const timelineId = idText(otherTimeline(chat, message));
  return tx.database
    .all<{ user: string; id: string }>(
      "SELECT user, id FROM notifications WHERE chat = ? AND message = ?",
      idText(chat.id),
      message.msgId,
    )
    .flatMap(({ user, id }) => {
      const notification = tx.tables.notifications.get(user, id);
      const fits = notification && idText(notification.timelineId) === timelineId;
      return fits ? [{ user, id, notification }] : [];
    });
}

/** Tells the author of a message. Until they have read it, further reactions go into the same line. */
export function notifyOfReaction(
  tx: Transaction,
  chat: Chat,
  message: Message,
  userId: string,
  emoji: string,
): void {
  const authorId = idText(message.senderUserId);
  if (authorId === userId || !isMember(tx, chat, authorId)) return;
  const unread = notificationsAbout(tx, chat, message).find(
    ({ user, notification: { kind, isRead } }) =>
      user === authorId && kind === NotificationKind.REACTION && !isRead,
  )?.notification;
  if (!unread) {
    const fields = { ...about(tx, chat, message), actorUserIds: idsOf([userId]), emoji };
    notify(tx, authorId, { ...fields, kind: NotificationKind.REACTION });
    return;
  }
  // The count is read as a number of people, so somebody who reacts again isn't counted twice.
  const others = unread.actorUserIds.filter((id) => idText(id) !== userId);
  const isNew = others.length === unread.actorUserIds.length;
  putNotification(tx, authorId, {
    ...unread,
    emoji,
    actorUserIds: [...idsOf([userId]), ...others],
    count: unread.count + (isNew ? 1 : 0),
    updatedAtMs: BigInt(tx.now),
  });
}

/** The bells show the words of an edited message as they are now, to those who may still read it. */
export function correctNotifications(tx: Transaction, chat: Chat, message: Message): void {
  const snippet = snippetOf(tx, message);
  const timelineId = idText(message.timelineId);
  for (const { user, notification } of notificationsAbout(tx, chat, message)) {
    if (notification.snippet === snippet || !mayRead(tx, timelineId, user)) continue;
    putNotification(tx, user, { ...notification, snippet });
  }
}

/** A deleted message leaves no words behind in anybody's bell. */
export function forgetNotifications(tx: Transaction, chat: Chat, message: Message): void {
  for (const { user, id } of notificationsAbout(tx, chat, message)) {
    removeNotifications(tx, user, [id]);
  }
}

/** Nor do the messages of a deleted chat. */
export function forgetNotificationsOf(tx: Transaction, chatId: string): void {
  const rows = tx.database.all<{ user: string; id: string }>(
    "SELECT user, id FROM notifications WHERE chat = ? AND message IS NOT NULL",
    chatId,
  );
  for (const { user, id } of rows) removeNotifications(tx, user, [id]);
}
