/*
 * Turns a notification into a mail for one person. noticeMail finds their account and language,
 * picks a subject function from a table by language and kind, and feeds it the names it looked up.
 * A kind that the table leaves out gets no mail, so a new kind needs an entry in both languages.
 * Nothing is sent here: the caller gets the Mail, or null.
 */
import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { idText } from "../core/ids";
import { accountOf, type Reader } from "./accounts";
import { type Language, languageOf } from "./errors";
import type { Mail } from "./mailbox";

/**
 * Gathered once for whichever kind it is; each subject function takes only the parts it uses.
 */
type Facts = { who: string; chat: string; about: string; emoji: string };

/** What happened, as the subject of a mail says it. `chat` is empty for direct ones. */
const subjects: Record<Language, Partial<Record<NotificationKind, (facts: Facts) => string>>> = {
  ru: {
    [NotificationKind.MENTION]: ({ who, chat }) => `${who} упоминает вас${inChat.ru(chat)}`,
    [NotificationKind.REPLY]: ({ who, chat }) => `${who} отвечает вам${inChat.ru(chat)}`,
    [NotificationKind.REACTION]: ({ who, emoji }) => `${who} ставит ${emoji} вашему сообщению`,
    [NotificationKind.MISSED_CALL]: ({ who }) => `Пропущенный звонок: ${who}`,
    [NotificationKind.ROLE_ASSIGNED]: ({ chat }) => `У вас новая роль${inChat.ru(chat)}`,
    [NotificationKind.INVITE]: ({ who, chat }) =>
      `Приглашение или просьба${inChat.ru(chat)}: ${who}`,
    [NotificationKind.JOIN_APPROVED]: ({ chat }) => `Вас приняли${inChat.ru(chat)}`,
    [NotificationKind.BANNED]: ({ chat }) => `Вас заблокировали${inChat.ru(chat)}`,
    [NotificationKind.EVENT_SOON]: ({ about }) => `Скоро начнётся «${about}»`,
    [NotificationKind.EVENT_CREATED]: ({ about, chat }) =>
      `Новая встреча${inChat.ru(chat)}: «${about}»`,
    [NotificationKind.NEWS]: () => "Новости Ulmera",
  },
  en: {
    [NotificationKind.MENTION]: ({ who, chat }) => `${who} mentions you${inChat.en(chat)}`,
    [NotificationKind.REPLY]: ({ who, chat }) => `${who} replies to you${inChat.en(chat)}`,
    [NotificationKind.REACTION]: ({ who, emoji }) => `${who} reacts to your message: ${emoji}`,
    [NotificationKind.MISSED_CALL]: ({ who }) => `Missed call: ${who}`,
    [NotificationKind.ROLE_ASSIGNED]: ({ chat }) => `You have a new role${inChat.en(chat)}`,
    [NotificationKind.INVITE]: ({ who, chat }) =>
      `An invitation or request${inChat.en(chat)}: ${who}`,
    [NotificationKind.JOIN_APPROVED]: ({ chat }) => `You were let in${inChat.en(chat)}`,
    [NotificationKind.BANNED]: ({ chat }) => `You were banned${inChat.en(chat)}`,
    [NotificationKind.EVENT_SOON]: ({ about }) => `Starting soon: “${about}”`,
    [NotificationKind.EVENT_CREATED]: ({ about, chat }) =>
      `A new event${inChat.en(chat)}: “${about}”`,
    [NotificationKind.NEWS]: () => "News of Ulmera",
  },
};

/**
 * The space in front belongs to the phrase, so an empty title leaves no gap: with the chat Team a
 * reply reads “Anna replies to you in “Team””, without one “Anna replies to you”. `subjects` calls
 * these functions only when a mail is made, so they may be declared after it.
 */
const inChat: Record<Language, (chat: string) => string> = {
  ru: (chat) => (chat ? ` в чате «${chat}»` : ""),
  en: (chat) => (chat ? ` in “${chat}”` : ""),
};

/**
 * For these kinds the snippet becomes the text of the mail. For the others the text stays empty,
 * and the snippet can show up only as `about` in a subject.
 */
const ofMessages = new Set([
  NotificationKind.MENTION,
  NotificationKind.REPLY,
  NotificationKind.REACTION,
]);

/** The mail that tells somebody who is away of a notification; `link` leads to the app. */
export function noticeMail(
  reader: Reader,
  userId: string,
  notification: Notification,
  link: string,
): Mail | null {
  const { tables } = reader;
  const { kind, chatId, actorUserIds, snippet, emoji } = notification;
  const account = accountOf(reader, userId);
  // Russian is the fallback when languageOf finds no language for the person's locale.
  const language = languageOf(tables.settings.get(userId)?.locale) ?? "ru";
  const subjectOf = subjects[language][kind];
  if (!account || !subjectOf) return null;
  // Only the first actor is named. With || an empty displayName falls back to the service's name
  // too, which ?? would let through.
  const who = tables.users.get(idText(actorUserIds[0]))?.displayName || "Ulmera";
  const chat = tables.chats.get(idText(chatId))?.title ?? "";
  const subject = subjectOf({ who, chat, about: snippet, emoji });
  const text = ofMessages.has(kind) ? snippet : "";
  return { to: account.email, channel: "email", subject, text, link };
}
