/*
 * Runs the notification and device methods against a started service that all tests here share.
 * Each test creates its own people, so their bells and logs don't mix. Notifications are put in
 * through the engine, then read and changed through the client calls, and the event log of a
 * person shows what their devices were told.
 */
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { outcomeOf } from "../chats/test-tools";
import { userLog } from "../core/transaction";
import { TestReader } from "../sync/test-reader";
import { startTestService, type TestService, type TestUser } from "../testing";
import { notify } from "./notify";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** A person whose bell holds these, the oldest first. */
async function personWith(...snippets: string[]) {
  const user = await service.createUser({ name: "Anna" });
  for (const snippet of snippets) ring(user, snippet);
  return user;
}

/**
 * Goes straight to notify in a transaction of its own, since notifications arise inside the
 * service and not from a client call.
 */
const ring = (user: TestUser, snippet: string) =>
  service.engine.transact((tx) =>
    notify(tx, user.id, { kind: NotificationKind.ROLE_ASSIGNED, snippet }),
  );
const bell = (user: TestUser) => service.as(user).notification;
const unseen = async (user: TestUser) =>
  (await service.as(user).sync.getUserState({})).notificationState?.unseenCount;
/**
 * Lists the kinds of notification events still in a person's log, in order. Entries that were
 * retold as null have no kind left, turn into an empty string and drop out.
 */
const events = ({ id }: TestUser) =>
  service.engine.log
    .read(userLog(id), 0, 100)
    .map(({ event }) => event.kind.value?.kind.case ?? "")
    .filter((kind) => kind.startsWith("notification"));

test("the list comes in pages, the newest first, without holes or doubles", async () => {
  // Seven entries with a limit of 3 make pages of 3, 3 and 1, so the last page is a partly filled
  // one. Several may carry the same millisecond, in which case the id has to keep them in order.
  const names = Array.from({ length: 7 }, (_, index) => `${index}`);
  const user = await personWith(...names);
  const found: string[] = [];
  // An empty cursor asks for the first page, and an empty or absent one in the answer ends the
  // loop.
  let cursor: Uint8Array | undefined = new Uint8Array();
  do {
    const { notifications, page } = await bell(user).listNotifications({
      page: { cursor, limit: 3 },
    });
    found.push(...notifications.map(({ snippet }) => snippet));
    cursor = page?.nextCursor;
  } while (cursor?.length);
  expect(found).toEqual(names.reverse());
  // The limit may be 100 at most, so 101 is just past it. A negative limit and a cursor that
  // doesn't fit this list have to be refused as well.
  for (const page of [{ limit: 101 }, { limit: -1 }, { cursor: new Uint8Array([91, 49, 93]) }]) {
    await expect(bell(user).listNotifications({ page })).rejects.toMatchObject({ code: 3 });
  }
});

test("who opens the bell has seen everything in it, and what comes later is new", async () => {
  const user = await personWith("a", "b");
  expect(await unseen(user)).toBe(2);
  await bell(user).markNotificationsSeen({});
  // The second call finds the mark already at the newest id, which is why only one event is
  // expected below.
  await bell(user).markNotificationsSeen({});
  expect(await unseen(user)).toBe(0);
  ring(user, "c");
  expect(await unseen(user)).toBe(1);
  expect(events(user).filter((kind) => kind === "notificationsSeen")).toHaveLength(1);
});

test("reading and deleting touch one's own, and tell every device once", async () => {
  const [user, other] = [await personWith("a", "b", "c"), await personWith("x")];
  const { notifications } = await bell(user).listNotifications({});
  const ids = notifications.flatMap(({ id }) => id ?? []);
  // The list is newest first, so the first id belongs to "c" and "b" and "a" stay unread.
  // Repeating the call must not add a second event.
  await bell(user).markNotificationsRead({ ids: ids.slice(0, 1) });
  await bell(user).markNotificationsRead({ ids: ids.slice(0, 1) });
  const unread = await bell(user).listNotifications({ unreadOnly: true });
  expect(unread.notifications.map(({ snippet }) => snippet)).toEqual(["b", "a"]);

  // These ids belong to the first person. Deleting looks under the caller's own id, so nothing
  // goes and the other bell keeps its "x".
  await bell(other).deleteNotifications({ ids });
  await bell(user).deleteNotifications({ ids: ids.slice(0, 1) });
  await bell(user).deleteNotifications({ all: true });
  expect((await bell(user).listNotifications({})).notifications).toEqual([]);
  expect((await bell(other).listNotifications({})).notifications).toHaveLength(1);
  // What is deleted isn't told again to devices that come later.
  expect(events(user)).toEqual([
    "notificationsRead",
    "notificationsRemoved",
    "notificationsRemoved",
  ]);
  expect(events(other)).toEqual(["notificationUpserted"]);
});

test("who is away gets by mail what they asked for, and nothing else", async () => {
  const user = await personWith();
  const { ROLE_ASSIGNED } = NotificationKind;
  const notifyEmailKinds = { kinds: [ROLE_ASSIGNED] };
  await service.as(user).user.updateSettings({ notifyEmailKinds, locale: "en" });
  // An open reader counts as a connected device, so the first ring causes no mail. After closing
  // it the second one does, while NEWS is not among the chosen kinds and stays out of the mailbox.
  const reader = new TestReader(service, user);
  ring(user, "while here");
  reader.close();
  ring(user, "while away");
  service.engine.transact((tx) => notify(tx, user.id, { kind: NotificationKind.NEWS }));
  expect(service.identity.mailbox(user.email)).toMatchObject([
    { subject: "You have a new role", link: service.url },
  ]);
});

test.each([
  ["webpush", 4096, "done"],
  ["carrier pigeon", 5, "validation"],
  ["fcm", 4097, "validation"],
])("notifications pushed by %s, with a token of %i characters: %s", async (...wanted) => {
  const [provider, length, outcome] = wanted;
  const { device } = service.as(await personWith());
  // 4096 characters is the longest token accepted and 4097 the first one refused. The unknown
  // provider fails although its token is short.
  const asked = device.setPushToken({ provider, token: "t".repeat(length) });
  expect(await outcomeOf(asked)).toBe(outcome);
});
