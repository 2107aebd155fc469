/*
 * Joins notifications with the users and the chat that they refer to, and gives components the
 * resulting rows. All of them come from notificationRowOf, which hands out the previous row while
 * the records it found are the same objects. One sorted list per client feeds the lists of
 * invitations and of unread activity, which filter it and so share its order and its row objects.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type Notification, NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { type ClientStores, ulmera } from "@/client/current-client";
import { isSameList } from "@/lib/same";
import { derived } from "@/lib/store/derived";
import { useDerived, useValue } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { recordOf } from "@/text/records";
import { perClient } from "../per-client";
import { inviteTargetUserId, isInviteNotification, MENTION_LIKE_KINDS } from "./kinds";

/** A notification with the people and the chat that it names, as far as they are known. */
export type NotificationRow = {
  readonly notification: Notification;
  /** Who acted last. */
  readonly actor: User | undefined;
  /**
   * Comes from the notification itself, so one's own invitation can be told even while the actor's
   * record is unknown.
   */
  readonly actorId: string | null;
  readonly chat: Chat | undefined;
  /** Whom an invitation asks. */
  readonly target: User | undefined;
};

/** A row stays the same object for as long as its records do. */
const lastRows = new WeakMap<Notification, NotificationRow>();

/**
 * Rows are remembered by notification object, not by id, and only the last one is kept. If a
 * user's record is replaced by a new object, the next call makes a new row; a replaced
 * notification starts without a remembered one.
 */
export function notificationRowOf(
  { users, chats }: Pick<ClientStores, "users" | "chats">,
  notification: Notification,
): NotificationRow {
  const actorId = uuidToString(notification.actorUserIds[0]);
  const actor = recordOf(users, actorId);
  const chat = recordOf(chats, uuidToString(notification.chatId));
  const target = recordOf(users, inviteTargetUserId(notification));
  const last = lastRows.get(notification);
  // The actorId needs no comparison, as it is read from the same notification that the row was
  // found by.
  if (last && last.actor === actor && last.chat === chat && last.target === target) return last;
  const row = { notification, actor, actorId, chat, target };
  lastRows.set(notification, row);
  return row;
}

/** The newest first. */
function rowsOf(stores: ClientStores, notifications: Iterable<Notification>): NotificationRow[] {
  // Sorting works in place, so the copy keeps the caller's list as it was. The times are bigints,
  // and sort needs a plain number: for a at 1000 and b at 3000 the result is 2000, which puts b
  // first.
  return [...notifications]
    .sort((a, b) => Number(b.updatedAtMs - a.updatedAtMs))
    .map((notification) => notificationRowOf(stores, notification));
}

type Rows = Readable<readonly NotificationRow[]>;

const allRows = perClient(
  (stores): Rows => derived(() => rowsOf(stores, stores.notifications.values()), isSameList),
);

/**
 * A notification of the invite kind that carries no invite is left out.
 */
const inviteRows = perClient(
  (stores): Rows =>
    derived(
      () =>
        allRows({ stores })
          .get()
          .filter((row) => isInviteNotification(row.notification)),
      isSameList,
    ),
);

/**
 * Invitations, bans and news stay out even when unread.
 */
const unreadActivityRows = perClient(
  (stores): Rows =>
    derived(
      () =>
        allRows({ stores })
          .get()
          .filter(
            ({ notification: { isRead, kind } }) =>
              !isRead && (MENTION_LIKE_KINDS.has(kind) || kind === NotificationKind.MISSED_CALL),
          ),
      isSameList,
    ),
);

export const useAllNotificationRows = () => useValue(allRows(ulmera()));
export const useInviteNotifications = () => useValue(inviteRows(ulmera()));
/** What people wanted of the user and the user hasn't looked at. */
export const useUnreadActivityNotifications = () => useValue(unreadActivityRows(ulmera()));

/**
 * The rows come back sorted by time, whatever the order of the given list.
 */
export const useNotificationRows = (
  notifications: readonly Notification[],
): readonly NotificationRow[] =>
  useDerived(() => rowsOf(ulmera().stores, notifications), [notifications], isSameList);

export function useNotificationRow(id: string): NotificationRow | undefined {
  const { stores } = ulmera();
  return useDerived(() => {
    // An id that the store doesn't hold gives undefined instead of a row.
    const notification = stores.notifications.get(id);
    return notification && notificationRowOf(stores, notification);
  }, [stores, id]);
}
