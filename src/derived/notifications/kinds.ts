import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { uuidToString } from "@/schema/ids";

const { BANNED, EVENT_SOON, INVITE, JOIN_APPROVED, MENTION, MISSED_CALL, REACTION, REPLY } =
  NotificationKind;

/** What people wrote to the user or about them. */
export const MENTION_LIKE_KINDS: ReadonlySet<NotificationKind> = new Set([
  MENTION,
  REPLY,
  REACTION,
]);

/** Waits for an answer, by the user or by whom they invited. */
export const isInviteNotification = ({ kind, invite }: Notification): boolean =>
  kind === INVITE && invite !== undefined;

export const isDangerNotification = ({ kind }: Notification): boolean =>
  kind === MISSED_CALL || kind === BANNED;

/** Its picture is the chat's, not that of who acted. */
export const showsChatAvatar = ({ kind }: Notification): boolean =>
  kind === BANNED || kind === JOIN_APPROVED || kind === EVENT_SOON;

/** Its sentence names the chat already. */
export const omitsChatTitle = ({ kind, invite }: Notification): boolean =>
  kind === BANNED ||
  kind === JOIN_APPROVED ||
  (kind === INVITE && invite?.kind.case !== "dmRequest");

/** Whom an invitation asks. */
export function inviteTargetUserId({ invite }: Notification): string | null {
  const kind = invite?.kind;
  const isToPerson = kind?.case === "chatInvite" || kind?.case === "dmRequest";
  return isToPerson ? uuidToString(kind.value.toUserId) : null;
}

/** An invitation that the user may answer; others are their own, and they may take them back. */
export const isFromOther = ({ actorUserIds }: Notification, selfId: string | null): boolean => {
  const actorId = uuidToString(actorUserIds[0]);
  return actorId === null || selfId === null || actorId !== selfId;
};
