/*
 * Checks how notifications are split into titled sections for a tab, and when the watcher reports
 * the newest one as seen. The first test fixes the clock, since the headings depend on the current
 * day, and compares rows by their index in the input. The second drives the stores of a test
 * client and the open state of the panel, then reads the calls made to markSeen.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  type Notification,
  NotificationKind,
  NotificationSchema,
} from "@proto/ulmera/v1/domain/notification_pb";
import { afterEach, expect, test, vi } from "vitest";
import { notificationRowOf } from "@/derived/notifications/rows";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { notificationsPanelOpen, setNotificationsPanelOpen } from "@/shell/notifications/panel";
import { TestClient } from "@/shell/testing/test-client";
import { notificationSections } from "./sections";
import { startNotificationSeenWatcher } from "./seen-watcher";

afterEach(() => void vi.useRealTimers());

const { INVITE, MENTION, MISSED_CALL, REACTION } = NotificationKind;
/**
 * The given fields are spread last, so they win over the random id and the time.
 */
const notificationAt = (time: Date, fields: MessageInitShape<typeof NotificationSchema> = {}) =>
  create(NotificationSchema, {
    id: uuidFromString(randomUuid()),
    updatedAtMs: BigInt(time.getTime()),
    ...fields,
  });

test("invitations wait at the top, the rest lies in days", () => {
  // Months count from zero, so 4 is May and the clock stands at 15:00 on May 8, 2026.
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 15) });
  const { stores } = new TestClient();
  const invite = { kind: { case: "dmRequest", value: {} } } as const;
  // Rows 2 and 3 are both of kind INVITE, but row 2 alone carries an invite. That puts it at the
  // top, though it is from yesterday, while row 3 stays under its day.
  const rows = [
    notificationAt(new Date(2026, 4, 8, 14), { kind: REACTION }),
    notificationAt(new Date(2026, 4, 8, 13), { kind: MISSED_CALL }),
    notificationAt(new Date(2026, 4, 7, 23), { kind: INVITE, invite }),
    notificationAt(new Date(2026, 4, 7, 22), { kind: INVITE }),
    notificationAt(new Date(2025, 4, 7, 22), { kind: MENTION }),
  ].map((notification) => notificationRowOf(stores, notification));
  const listed = (tab: "all" | "messages" | "system") =>
    notificationSections(rows, tab).map((section) => [
      section.title,
      ...section.rows.map((row) => rows.indexOf(row)),
    ]);
  expect(listed("all")).toEqual([
    ["Awaiting reply", 2],
    ["Today", 0, 1],
    ["Yesterday", 3],
    ["May 7, 2025", 4],
  ]);
  expect(listed("messages")).toEqual([
    ["Today", 0],
    ["May 7, 2025", 4],
  ]);
  expect(listed("system")).toEqual([
    ["Awaiting reply", 2],
    ["Today", 1],
    ["Yesterday", 3],
  ]);
});

test("what is newest is reported as seen while the centre is open, once and until it arrives", async () => {
  const client = new TestClient();
  const { markSeen } = client.notifications;
  const idOf = ({ id }: Notification) => uuidToString(id) ?? "";
  const [first, second] = [notificationAt(new Date(1)), notificationAt(new Date(2))];
  const add = (notification: Notification) =>
    client.stores.notifications.setKey(idOf(notification), notification);
  const stop = startNotificationSeenWatcher(client.asClient());
  add(first);
  expect(markSeen).not.toHaveBeenCalled();
  markSeen.mockRejectedValueOnce(new Error("line lost"));
  setNotificationsPanelOpen(true);
  // Lets the rejected report settle before the next changes arrive.
  await Promise.resolve();
  add({ ...first, isRead: true });
  add({ ...first });
  add(second);
  setNotificationsPanelOpen(false);
  setNotificationsPanelOpen(true);
  // The first id is there twice because its first report failed. The second id got through, so
  // closing and opening again adds nothing.
  expect(markSeen.mock.calls).toEqual([[idOf(first)], [idOf(first)], [idOf(second)]]);
  stop();
  // The panel was open before stop, so stopping the watcher must close it.
  expect(notificationsPanelOpen.get()).toBe(false);
});
