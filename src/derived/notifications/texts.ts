import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { displayName } from "@/text/names";
import { newsContentFor } from "@/text/news-content";
import type { NotificationRow } from "./rows";

export type NotificationText = {
  readonly body: string;
  /** An excerpt of the message that it is about. */
  readonly quote?: string;
};

type TypeKey = KeyTail<"ulmera.left.notifications.types.">;

const NOTIFICATION_TYPE_KEYS: Partial<Record<NotificationKind, TypeKey>> = {
  [NotificationKind.MENTION]: "mention",
  [NotificationKind.REPLY]: "reply",
  [NotificationKind.REACTION]: "reaction",
  [NotificationKind.MISSED_CALL]: "callMissed",
  [NotificationKind.ROLE_ASSIGNED]: "roleAssigned",
  [NotificationKind.JOIN_APPROVED]: "joinApproved",
  [NotificationKind.BANNED]: "banned",
  [NotificationKind.EVENT_SOON]: "eventSoon",
  [NotificationKind.EVENT_CREATED]: "eventCreated",
};

/** Their snippet is the title of a chat that the user may not be in, or no more. */
const kindsAboutChats: ReadonlySet<NotificationKind> = new Set([
  NotificationKind.INVITE,
  NotificationKind.JOIN_APPROVED,
  NotificationKind.BANNED,
]);
/** Their snippet is the title of what they are about, and stands in the sentence. */
const kindsWithoutQuote: ReadonlySet<NotificationKind> = new Set([
  ...kindsAboutChats,
  NotificationKind.EVENT_SOON,
  NotificationKind.EVENT_CREATED,
]);

function inviteTypeKey({ notification, actorId }: NotificationRow, selfId: string | null): TypeKey {
  const invite = notification.invite?.kind.case;
  if (actorId !== null && actorId === selfId) {
    return invite === "dmRequest" ? "inviteOutgoingDm" : "inviteOutgoing";
  }
  if (invite === "dmRequest") return "inviteDm";
  return invite === "chatJoinRequest" ? "inviteJoinRequest" : "invite";
}

const someone = () => translate("ulmera.left.notifications.someone");

/** Invisible. Stands on both sides of each name in a sentence that is to show its names. */
export const nameMark = "\u2063";

/** What a notification of any kind but news says. `mark` is put around each name in it. */
export function notificationBody(
  row: NotificationRow,
  selfId: string | null,
  mark = "",
): NotificationText {
  const { notification, actor, chat, target } = row;
  const { kind, count, emoji, snippet } = notification;
  const isInvite = kind === NotificationKind.INVITE;
  const key = isInvite ? inviteTypeKey(row, selfId) : NOTIFICATION_TYPE_KEYS[kind];
  if (!key) return { body: snippet || translate("ulmera.left.notifications.system") };

  const name = (text: string) => (text ? mark + text.replaceAll(nameMark, "") + mark : "");
  const actorName = name(actor ? displayName(actor) : someone());
  const body = translate(`ulmera.left.notifications.types.${key}`, {
    actor:
      count > 1
        ? translate("ulmera.left.notifications.actorMore", { actor: actorName, count: count - 1 })
        : actorName,
    reaction: emoji || "❤️",
    peer: name(chat?.title || (kindsAboutChats.has(kind) ? snippet : "")),
    target: name(target ? displayName(target) : someone()),
    title: name(snippet),
  });
  return { body, quote: kindsWithoutQuote.has(kind) ? undefined : snippet || undefined };
}

/** The same for all kinds: news are called by the title of their post. */
export function notificationText(row: NotificationRow, mark?: string): NotificationText {
  const { stores } = ulmera();
  const { kind, newsId } = row.notification;
  if (kind !== NotificationKind.NEWS) return notificationBody(row, stores.selfId.get(), mark);
  const post = stores.news.get(uuidToString(newsId) ?? "");
  const title = post ? newsContentFor(post).title : translate("ulmera.app.news.title");
  return { body: translate("ulmera.app.news.bell", { title }) };
}

const isSameText = (a: NotificationText, b: NotificationText) =>
  a.body === b.body && a.quote === b.quote;

/** The names in the body stand between marks, so that they can be drawn as names. */
export const useNotificationText = (row: NotificationRow): NotificationText =>
  useDerived(() => notificationText(row, nameMark), [row], isSameText);
