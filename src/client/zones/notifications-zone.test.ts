/*
 * Checks how NotificationsZone brings stored notifications in line with a loaded page, and how
 * marks and deletions reach the World. Each test starts with a, b, c and d stored, while e is
 * known only by its id. In list order, newest first and the greater id first among equal times,
 * they stand as a, c, b, d.
 */
import { create } from "@bufbuild/protobuf";
import {
  type Notification,
  NotificationSchema,
  NotificationStateSchema,
} from "@proto/ulmera/v1/domain/notification_pb";
import { NotificationService } from "@proto/ulmera/v1/rpc/notification_pb";
import { beforeEach, expect, test } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { World } from "../world/world";
import { NotificationsZone } from "./notifications-zone";
import { FakeRpc } from "./testing/fake-rpc";

/** Rising as text. */
const ids = Array.from({ length: 5 }, randomUuid).sort() as [
  string,
  string,
  string,
  string,
  string,
];
const [a, b, c, d, e] = ids;
const note = (id: string, updatedAtMs: number): Notification =>
  create(NotificationSchema, { id: uuidFromString(id), updatedAtMs: BigInt(updatedAtMs) });

let world: World;
let rpc: FakeRpc;
let zone: NotificationsZone;
beforeEach(() => {
  world = new World();
  rpc = new FakeRpc();
  zone = new NotificationsZone(world, rpc.clients.notification);
  for (const [id, time] of [
    [a, 30],
    [b, 20],
    [c, 20],
    [d, 10],
  ] as const) {
    world.tables.notifications.setKey(id, note(id, time));
  }
});
const stored = () => [...world.tables.notifications.keys()].sort();
/**
 * Only its not being empty matters: as a request it asks for a further page, in an answer it says
 * that more follow.
 */
const cursor = Uint8Array.of(1);

// Take the page that ends among equal times: its last entry is b at 20. Stored a at 30 and c at 20
// with the greater id belong before b, yet aren't listed, so they go. d at 10 lies beyond the page
// and stays. Further pages and unread ones only add.
test.each([
  ["the whole list", {}, [note(c, 20)], undefined, [c]],
  ["a page that others follow", {}, [note(e, 40), note(c, 20)], cursor, [b, c, d, e]],
  ["a page that ends among equal times", {}, [note(e, 40), note(b, 20)], cursor, [b, d, e]],
  ["an empty list", {}, [], undefined, []],
  ["a further page", { cursor }, [note(e, 5)], undefined, ids],
  ["only unread ones", { unreadOnly: true }, [note(e, 40)], undefined, ids],
])("what the newest page would hold but doesn't is gone: %s", async (_, ask, page, next, left) => {
  const answer = { notifications: page, page: { nextCursor: next } };
  rpc.answer(NotificationService, { listNotifications: answer });
  await zone.list(ask);
  expect(stored()).toEqual(left);
});

test("what arrives or changes while the list is loaded stays, and all unseen are counted", async () => {
  const lastSeenId = uuidFromString(b);
  world.notificationState.set(create(NotificationStateSchema, { lastSeenId, unseenCount: 9 }));
  rpc.answer(NotificationService, {
    listNotifications() {
      // Runs after the zone has taken its snapshot. e is missing from that snapshot and d is now
      // another object, so neither is dropped, while the unlisted b and c are.
      world.tables.notifications.setKey(e, note(e, 50));
      world.tables.notifications.setKey(d, note(d, 60));
      return { notifications: [note(a, 30)] };
    },
  });
  await zone.list();
  expect(stored()).toEqual([a, d, e]);
  // The 9 is given up for a recount: d and e have ids after the last seen b, a comes before it.
  expect(world.notificationState.get()?.unseenCount).toBe(2);
});

test("marks and deletions are written when the service has them", async () => {
  world.notificationState.set(create(NotificationStateSchema, { unseenCount: 4 }));
  const read = () =>
    [...world.tables.notifications.values()].flatMap(({ id, isRead }) =>
      isRead ? uuidToString(id) : [],
    );
  await zone.markRead([b, e]);
  // e isn't stored, so marking it leaves no trace.
  expect(read()).toEqual([b]);
  await zone.delete([a]);
  expect(world.notificationState.get()?.unseenCount).toBe(3);
  await zone.markSeen(d);
  expect(world.notificationState.get()).toMatchObject({
    unseenCount: 0,
    lastSeenId: uuidFromString(d),
  });
  // With `all` set the empty id list doesn't matter: everything still stored becomes read.
  await zone.markRead([], true);
  expect(read()).toEqual([b, c, d]);

  const refuse = () => {
    throw new Error("no line");
  };
  rpc.answer(NotificationService, { deleteNotifications: refuse });
  await expect(zone.delete([b])).rejects.toThrow("no line");
  // The zone awaits the service before it touches the World, so a refusal keeps b.
  expect(stored()).toEqual([b, c, d]);
});
