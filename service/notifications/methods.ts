/*
 * Serves a person's own notification list: reading it page by page, and marking entries as seen,
 * as read or deleted. Rows are looked up by the caller's id, so an id from somebody else's list
 * finds nothing. The changing methods compare with what is stored first, and a call that changes
 * nothing sends no event to the caller's devices.
 */
import { create } from "@bufbuild/protobuf";
import { NotificationStateSchema } from "@proto/ulmera/v1/domain/notification_pb";
import type { NotificationService } from "@proto/ulmera/v1/rpc/notification_pb";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { removeNotifications } from "./notify";

export const notificationMethods: Handlers<typeof NotificationService> = {
  listNotifications({ tx, me }, request) {
    // The client drops what it misses on the first page, so the order has to be exactly this one.
    const page = pageOf(request.page, 100, [Number.MAX_SAFE_INTEGER, ""]);
    // The bound is strict, so a page starts right after the last row of the one before, and id
    // decides between equal times. One row beyond the limit is read to show whether more follow.
    const found = tx.tables.notifications.where(
      "user = ? AND read <= ? AND (updated, id) < (?, ?) ORDER BY updated DESC, id DESC LIMIT ?",
      me,
      request.unreadOnly ? 0 : 1,
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ updatedAtMs, id }) => [Number(updatedAtMs), idText(id)]);
    return { notifications: cut.rows, page: cut.page };
  },

  /** Whatever id comes: who looks at the bell has seen everything in it. */
  markNotificationsSeen({ tx, me }) {
    const newest = tx.tables.notifications.first("user = ? ORDER BY id DESC", me)?.id;
    const seen = tx.tables.notificationStates.get(me)?.lastSeenId;
    // Only a newer id moves the mark. A second call changes nothing, and deleting the newest
    // notification doesn't push the mark back.
    if (idText(newest) > idText(seen)) {
      tx.tables.notificationStates.put(create(NotificationStateSchema, { lastSeenId: newest }), me);
      tx.toUser(me, { case: "notificationsSeen", value: { lastSeenId: newest } });
    }
    return {};
  },

  markNotificationsRead({ tx, me }, { ids, all }) {
    const unread = all
      ? tx.tables.notifications.where("user = ? AND read = 0", me)
      : ids.flatMap((id) => tx.tables.notifications.get(me, idText(id)) ?? []);
    const changed = unread.filter(({ isRead }) => !isRead);
    for (const row of changed) tx.tables.notifications.put({ ...row, isRead: true }, me);
    if (changed.length > 0) {
      const changedIds = changed.flatMap(({ id }) => id ?? []);
      // With all, the list of ids stays empty and the flag alone speaks for the whole bell.
      tx.toUser(me, { case: "notificationsRead", value: { all, ids: all ? [] : changedIds } });
    }
    return {};
  },

  deleteNotifications({ tx, me }, { ids, all }) {
    const chosen = all
      ? tx.tables.notifications.where("user = ?", me).map(({ id }) => idText(id))
      : ids.map(idText);
    removeNotifications(tx, me, chosen);
    return {};
  },
};
