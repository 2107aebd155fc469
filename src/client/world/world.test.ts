/*
 * Runs a `World` without a service: the tests put rows in through its methods or straight into its
 * tables, call one of its operations and look at what the tables and value stores then hold. They
 * pin down which source wins when a record comes twice, what goes along when a chat is dropped,
 * how unseen notifications are counted and what a reset leaves. The last test needs no world and
 * checks the view of an empty window.
 */
import { create } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatEventSchema, EventRsvpSchema } from "@proto/ulmera/v1/domain/event_pb";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import {
  type Notification,
  NotificationSchema,
  NotificationStateSchema,
} from "@proto/ulmera/v1/domain/notification_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { EntityBundleSchema } from "@proto/ulmera/v1/events/events_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { emptyWindow, refreshWindowView } from "./timeline-window";
import { rsvpKey, World } from "./world";
import { worldTableNames, worldTables } from "./world-tables";

/**
 * A new world for each test keeps rows from leaking. The counter behind the revisions belongs to
 * the module, so it runs on from test to test; compare revisions, don't expect fixed numbers.
 */
let world: World;
beforeEach(() => {
  world = new World();
});

/**
 * Sorted because the world compares notification ids as text: with `b` as the last seen one, `a`
 * counts as seen and `c` as unseen.
 */
const [a, b, c, d] = Array.from({ length: 4 }, randomUuid).sort() as [
  string,
  string,
  string,
  string,
];
const bundleWithUser = (displayName: string) =>
  create(EntityBundleSchema, {
    users: [create(UserSchema, { id: uuidFromString(a), displayName })],
  });

test("a bundle beside an event only fills gaps, one beside a state refreshes", () => {
  world.introduce(bundleWithUser("old"));
  world.introduce(bundleWithUser("older"));
  expect(world.tables.users.get(a)?.displayName).toBe("old");
  world.absorb(bundleWithUser("new"));
  expect(world.tables.users.get(a)?.displayName).toBe("new");
  // The listener comes after the first "new", so it could only hear the second. That bundle is
  // another object with equal content, for which the stored row is kept.
  const listener = vi.fn();
  world.tables.users.listen(listener);
  world.absorb(bundleWithUser("new"));
  expect(listener).not.toHaveBeenCalled();
});

test("a pack of sounds is as the last event says: another device may have added some", () => {
  const bundleWith = (...labels: string[]) =>
    create(EntityBundleSchema, {
      soundpacks: [{ id: uuidFromString(a), sounds: labels.map((label) => ({ label })) }],
    });
  world.introduce(bundleWith("Horn"));
  world.introduce(bundleWith("Horn", "Drum"));
  expect(world.tables.soundpacks.get(a)?.sounds.map(({ label }) => label)).toEqual([
    "Horn",
    "Drum",
  ]);
});

test("a file's access token survives an update that brings none", () => {
  const accessToken = Uint8Array.of(1, 2);
  const file = create(MediaFileSchema, { id: uuidFromString(a), accessToken });
  world.storeFiles([file]);
  // `accessToken` is left out here and so is empty, which makes `storeFiles` carry over the known
  // bytes.
  world.storeFiles([create(MediaFileSchema, { id: file.id, fileName: "a.png" })]);
  expect(world.tables.files.get(a)).toMatchObject({ fileName: "a.png", accessToken });
});

test("dropping a chat takes its timeline and events along, with every answer to them", () => {
  const id = uuidFromString(a);
  // `b` is the chat's own timeline, `c` the call and `d` the timeline of that call, which
  // `dropChat` can find only through the row in `calls`.
  const [timelineId, callId, ofCall] = [b, c, d].map(uuidFromString);
  const chat = create(ChatSchema, { id, kind: ChatKind.GROUP, timelineId, callId });
  world.tables.chats.setKey(a, chat);
  world.tables.calls.setKey(c, create(CallRoomSchema, { id: callId, timelineId: ofCall }));
  for (const key of [b, d]) world.tables.windows.setKey(key, emptyWindow());
  world.tables.events.setKey(c, create(ChatEventSchema, { id: uuidFromString(c), chatId: id }));
  // The keys are `c` itself and `c:5`; `dropEvent` finds both by their common start.
  for (const key of [rsvpKey(c), rsvpKey(c, 5n)]) {
    world.tables.myRsvps.setKey(key, create(EventRsvpSchema));
  }
  world.dropChat(a);
  // Looking through the whole list of tables also catches a leftover in one that the test doesn't
  // name.
  const left = worldTableNames.filter((name) => world.tables[name].size > 0);
  expect(left).toEqual([]);
});

test("only a notification that wasn't seen lowers the count", () => {
  const state = create(NotificationStateSchema, { unseenCount: 2, lastSeenId: uuidFromString(b) });
  world.notificationState.set(state);
  for (const id of [a, c]) world.tables.notifications.setKey(id, create(NotificationSchema));
  world.dropNotification(a);
  // An id that isn't in the table must leave the count alone.
  world.dropNotification(randomUuid());
  expect(world.notificationState.get()?.unseenCount).toBe(2);
  world.dropNotification(c);
  expect(world.notificationState.get()?.unseenCount).toBe(1);
});

test("the unseen are counted anew only from a page that reaches back to the last seen one", () => {
  const [oldest, newest] = [a, c].map((id) =>
    create(NotificationSchema, { id: uuidFromString(id) }),
  ) as [Notification, Notification];
  const state = create(NotificationStateSchema, { unseenCount: 5, lastSeenId: uuidFromString(b) });
  world.notificationState.set(state);
  world.tables.notifications.hydrate([
    [a, oldest],
    [c, newest],
  ]);
  // This page ends at `c`, after the last seen `b`, so unseen ones may lie beyond it and the 5
  // stays.
  world.recountUnseen([newest], false);
  expect(world.notificationState.get()?.unseenCount).toBe(5);
  // Newest first, as the last entry is taken for the oldest. The page now reaches `a`, before `b`,
  // and the count comes from the table: only `c` is newer, so 1.
  world.recountUnseen([newest, oldest], false);
  expect(world.notificationState.get()?.unseenCount).toBe(1);
});

test("a reset keeps what the chats' own state answers rewrite, and revisions go on", () => {
  world.touchTimeline(a);
  const before = world.tables.timelineRevisions.get(a) as number;
  world.selfId.set(a);
  world.tables.participants.setKey(a, []);
  world.tables.users.setKey(a, create(UserSchema));
  world.reset();
  // An empty list of participants is still a row, hence the size of 1.
  expect([world.tables.participants.size, world.tables.users.size]).toEqual([1, 0]);
  expect(worldTableNames.filter((name) => worldTables[name].keptByReset).sort()).toEqual([
    "botCommands",
    "participants",
    "replyKeyboards",
  ]);
  expect(world.selfId.get()).toBe(a);
  // The reset has emptied the table of revisions, but not the counter, so the next number is still
  // higher.
  world.touchTimeline(a);
  expect(world.tables.timelineRevisions.get(a)).toBeGreaterThan(before);
});

test.each([
  [0n, { atTail: true, hasOlder: false }],
  [5n, { atTail: false, hasOlder: true }],
])("an empty window of a timeline that ends at %i", (last, view) => {
  expect(refreshWindowView(emptyWindow(), last)).toMatchObject(view);
});
