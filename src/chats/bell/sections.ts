/*
 * Sorts notification rows into titled sections for one tab. Rows of other tabs are dropped first,
 * invites are set apart, and the rest fall into day groups in the order they arrive.
 */
import { isInviteNotification, MENTION_LIKE_KINDS } from "@/derived/notifications/kinds";
import type { NotificationRow } from "@/derived/notifications/rows";
import { translate } from "@/i18n/i18n";
import { formatDayHeader } from "@/text/dates";

export const NOTIFICATION_TABS = ["all", "messages", "system"] as const;
export type NotificationTab = (typeof NOTIFICATION_TABS)[number];

export type NotificationSection = {
  readonly key: string;
  readonly title: string;
  readonly rows: NotificationRow[];
};

/**
 * A kind outside MENTION_LIKE_KINDS counts as "system", so each row belongs to exactly one of the
 * two narrower tabs.
 */
const isOfTab = ({ notification }: NotificationRow, tab: NotificationTab): boolean =>
  tab === "all" || MENTION_LIKE_KINDS.has(notification.kind) === (tab === "messages");

/** What a tab lists: first what waits for an answer, then the days, the newest first. */
export function notificationSections(
  rows: readonly NotificationRow[],
  tab: NotificationTab,
): NotificationSection[] {
  const pending: NotificationRow[] = [];
  const days: NotificationSection[] = [];
  for (const row of rows) {
    if (!isOfTab(row, tab)) continue;
    if (isInviteNotification(row.notification)) {
      pending.push(row);
      continue;
    }
    const title = formatDayHeader(row.notification.updatedAtMs);
    const last = days.at(-1);
    // Only the last group is compared, so rows must come sorted by time: days A, B, A would give
    // two sections with the key of A. An invite in between splits nothing, as it has left the loop
    // already.
    if (last?.title === title) last.rows.push(row);
    else days.push({ key: `day:${title}`, title, rows: [row] });
  }
  if (pending.length === 0) return days;
  const title = translate("ulmera.left.notifications.sections.pending");
  return [{ key: "pending", title, rows: pending }, ...days];
}
