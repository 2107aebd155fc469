/*
 * Checks how EventsZone merges answers of the service into the tables of a World. The world is
 * real, while FakeRpc gives scripted answers and keeps the requests for inspection. Each test
 * starts with both anew, and reads the tables after a call of the zone. A scripted handler can
 * also write to the tables itself, which puts a change between the request and its answer.
 */
import { create } from "@bufbuild/protobuf";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatEventSchema, type EventRsvp, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { EventService } from "@proto/ulmera/v1/rpc/event_pb";
import { beforeEach, expect, test } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { rsvpKey, World } from "../world/world";
import { EventsZone } from "./events-zone";
import { FakeRpc } from "./testing/fake-rpc";

/**
 * The first two are users, the next two chats, the last four events. The cast is needed because
 * Array.from promises string[], not eight strings.
 */
const [self, other, chatId, otherChatId, kept, gone, fresh, elsewhere] = Array.from(
  { length: 8 },
  randomUuid,
) as [string, string, string, string, string, string, string, string];
const eventOf = (id: string, chat = chatId) =>
  create(ChatEventSchema, { id: uuidFromString(id), chatId: uuidFromString(chat) });
/**
 * Carries no occurrence, so the key under which an answer is kept comes from the argument of
 * setRsvp, not from this record.
 */
const answerOf = (userId: string, eventId = kept, status = RsvpStatus.GOING) => ({
  eventId: uuidFromString(eventId),
  userId: uuidFromString(userId),
  status,
});

let world: World;
let rpc: FakeRpc;
let events: EventsZone;
beforeEach(() => {
  world = new World();
  // The zone tells the user's own answers by this id; without it setRsvp would leave the list of
  // answers as it is.
  world.selfId.set(self);
  rpc = new FakeRpc();
  events = new EventsZone(world, rpc.clients.event);
});
const peopleOf = (rsvps: readonly EventRsvp[] | undefined) =>
  rsvps?.map(({ userId }) => uuidToString(userId));

test("a chat's list replaces what was known of its events, but not what came meanwhile", async () => {
  const { tables } = world;
  for (const id of [kept, gone]) tables.events.setKey(id, eventOf(id));
  tables.events.setKey(elsewhere, eventOf(elsewhere, otherChatId));
  rpc.answer(EventService, {
    listChatEvents() {
      // Runs after the zone noted which events it knew, so this one counts as newer than the
      // answer and survives, though the answer doesn't list it.
      tables.events.setKey(fresh, eventOf(fresh));
      return { events: [eventOf(kept)], rsvps: [answerOf(other), answerOf(self)] };
    },
  });
  expect(await events.listChatEvents(chatId)).toEqual([kept]);
  expect([...tables.events.keys()].sort()).toEqual([kept, fresh, elsewhere].sort());
  expect(peopleOf(tables.eventRsvps.get(kept))).toEqual([other, self]);
  expect(tables.myRsvps.get(rsvpKey(kept))?.status).toBe(RsvpStatus.GOING);
  // Nobody told the page of changes while it only looked at the chat.
  expect(tables.listedEvents.has(chatId)).toBe(false);
  tables.chats.setKey(chatId, create(ChatSchema, { id: uuidFromString(chatId) }));
  // The chat is in the table now, so the same call marks its events as listed; dropping the chat
  // must remove that mark.
  await events.listChatEvents(chatId);
  expect(tables.listedEvents.has(chatId)).toBe(true);
  world.dropChat(chatId);
  expect(tables.listedEvents.has(chatId)).toBe(false);
});

test("an answer for one occurrence leaves the answers to the series alone", async () => {
  const { eventRsvps, myRsvps } = world.tables;
  const answer = (status: RsvpStatus, occurrenceAtMs?: number) => {
    // Taking an answer back is told by a response without an rsvp, upon which the zone deletes its
    // key.
    const rsvp = status === RsvpStatus.UNSPECIFIED ? undefined : answerOf(self, kept, status);
    rpc.answer(EventService, { setRsvp: { rsvp } });
    return events.setRsvp(kept, status, occurrenceAtMs);
  };
  await answer(RsvpStatus.GOING);
  await answer(RsvpStatus.DECLINED, 5000);
  // Set with the number 5000 and read with 5000n: both must lead to the same key.
  expect(myRsvps.get(rsvpKey(kept, 5000n))?.status).toBe(RsvpStatus.DECLINED);
  expect(eventRsvps.get(kept)?.map(({ status }) => status)).toEqual([RsvpStatus.GOING]);

  await answer(RsvpStatus.UNSPECIFIED);
  expect([...myRsvps.keys()]).toEqual([rsvpKey(kept, 5000n)]);
  // The list stays, but empty: the user's own answer was the one entry in it.
  expect(eventRsvps.get(kept)).toEqual([]);
  await answer(RsvpStatus.UNSPECIFIED, 5000);
  expect(myRsvps.size).toBe(0);
});

test("a saved event is known at once; an answer without it changes nothing", async () => {
  const fields = { title: "Hike", startsAtMs: 1000, durationMin: 60, timezone: "Europe/Moscow" };
  rpc.answer(EventService, { upsertEvent: { event: eventOf(fresh) } });
  expect(await events.upsertEvent(chatId, { ...fields, rrule: "" })).toBe(fresh);
  expect(rpc.calls[0]?.[1]).toMatchObject({ title: "Hike", startsAtMs: "1000", rrule: "" });
  rpc.answer(EventService, { upsertEvent: {} });
  expect(await events.upsertEvent(chatId, fields)).toBeNull();
  // An empty rule is sent, an absent one is left out, so that the service can tell "make it
  // single" from "keep it".
  expect(rpc.calls[1]?.[1]).not.toHaveProperty("rrule");
  expect([...world.tables.events.keys()]).toEqual([fresh]);
});
