// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { expect, test, vi } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import {
  navigationState,
  setCreatePeerOpen,
  setSettingsOpen,
} from "../navigation/navigation-state";
import { TestClient } from "../testing/test-client";
import "../routes/shell-dialogs";
import { notificationRouteTarget, openNotification, routeTargetUrl } from "./open-notification";

/**
 * Kept as text for the expected addresses; the line after turns the same ids into the form that
 * notification fields take.
 */
const [chat, timeline, event, news] = [1, 2, 3, 4].map(() => randomUuid()) as [
  string,
  string,
  string,
  string,
];
const [chatId, timelineId, eventId, newsId] = [chat, timeline, event, news].map(uuidFromString);
const { BANNED, EVENT_SOON, INVITE, MENTION, MISSED_CALL, NEWS, ROLE_ASSIGNED } = NotificationKind;

// A chat address needs a chatId: a message or event without one leads to the list of
// notifications, and so does a ban even with one. The message id 2n ** 63n is one more than a
// signed 64-bit integer holds and far beyond exact JavaScript numbers, so it shows that ids reach
// the address undamaged.
test.each<[MessageInitShape<typeof NotificationSchema>, string]>([
  [{ kind: MENTION, chatId, msgId: 42n, timelineId }, `/chat/${chat}?msg=42&tl=${timeline}`],
  [{ kind: MISSED_CALL, chatId, msgId: 2n ** 63n }, `/chat/${chat}?msg=9223372036854775808`],
  [{ kind: MENTION, chatId }, `/chat/${chat}`],
  [{ kind: MENTION, msgId: 42n }, "/notifications"],
  [{ kind: ROLE_ASSIGNED, chatId }, `/chat/${chat}`],
  [{ kind: EVENT_SOON, chatId, eventId }, `/chat/${chat}?event=${event}`],
  [{ kind: EVENT_SOON, chatId }, `/chat/${chat}`],
  [{ kind: EVENT_SOON, eventId }, "/notifications"],
  [{ kind: NEWS, newsId }, `/news/${news}`],
  [{ kind: BANNED, chatId }, "/notifications"],
])("%o leads to %s", (fields, url) => {
  expect(routeTargetUrl(notificationRouteTarget(create(NotificationSchema, fields)))).toBe(url);
});

// The same invitation is opened unread and then as a read copy. Both calls return false, but only
// the first reaches markRead: one call, whose single argument is a list with one id.
test("opening an invitation only marks it read, and only once", () => {
  const { notifications } = new TestClient();
  const id = uuidFromString(randomUuid());
  const invitation = create(NotificationSchema, { id, kind: INVITE, chatId });
  expect(openNotification(invitation)).toBe(false);
  expect(openNotification({ ...invitation, isRead: true })).toBe(false);
  expect(notifications.markRead.mock.calls).toEqual([[[uuidToString(id)]]]);
});

test("whoever follows a notification sees the chat, and keeps the form beside it", async () => {
  const known = new TestClient().addChat();
  // Both dialogs start open, so the last check can tell the one that following a notification
  // closes from the one that it leaves.
  setSettingsOpen(true);
  setCreatePeerOpen(true, "group");
  openNotification(create(NotificationSchema, { kind: MENTION, chatId: uuidFromString(known) }));
  // The chat isn't necessarily selected yet when openNotification returns, so the test waits for
  // the selection before it looks at the dialogs.
  await vi.waitFor(() => expect(navigationState.get().selectedChatId).toBe(known));
  expect(navigationState.get()).toMatchObject({ isSettingsOpen: false, isCreatePeerOpen: true });
});
