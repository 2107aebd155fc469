/*
 * Runs the agenda sync against a mocked service on fake time, and checks the helpers for
 * occurrences and calendar ranges beside it. `signIn` starts the sync and hands out `put`, which
 * changes an event in the client's table as an update would. Such a change reaches `agendaItems`
 * at once, while a new request waits for the 250 ms timer, so the tests move the clock and count
 * the calls of `getAgenda`. Those that start a sync stop it again, since the agenda's state
 * belongs to the module and outlives a test.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import type { ChatEventSchema } from "@proto/ulmera/v1/domain/event_pb";
import { type AgendaItem, AgendaItemSchema } from "@proto/ulmera/v1/rpc/event_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hourMs } from "@/lib/durations";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { agendaItems, agendaLoaded, startAgendaSync } from "./agenda";
import { calendarRange, resetCalendarView } from "./calendar-view";
import { dedupeOccurrences, isOccurrenceLive, nextOccurrenceOf } from "./occurrences";

const start = Date.UTC(2025, 4, 8, 12);

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  resetCalendarView();
});
afterEach(() => {
  // The minute clock goes on until it finds that nobody looks.
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
});

type EventFields = MessageInitShape<typeof ChatEventSchema>;

/** An hour of an event, so many hours from now. */
const occurrence = (eventId: string, inHours: number, fields: EventFields = {}): AgendaItem =>
  create(AgendaItemSchema, {
    event: { id: uuidFromString(eventId), startsAtMs: BigInt(start), ...fields },
    occursAtMs: BigInt(start + inHours * hourMs),
    endsAtMs: BigInt(start + (inHours + 1) * hourMs),
  });

const titles = () => agendaItems.get().map(({ event }) => event?.title);

/** A signed-in user, and a service that takes its time to answer. */
function signIn(items: AgendaItem[]) {
  const client = new TestClient();
  const { events } = client.stores;
  const put = ({ event }: AgendaItem) => {
    if (event) events.setKey(uuidToString(event.id) ?? "", event);
  };
  const { getAgenda } = client.events;
  getAgenda.mockImplementation(async () => {
    // Copied when asked, so that what a test adds to `items` later is only in the next answer.
    const answer = [...items];
    await vi.advanceTimersByTimeAsync(0);
    // The events must be in the table before the answer is used, since `agendaItems` drops
    // occurrences whose event isn't there.
    for (const item of answer) put(item);
    return { items: answer, manageableChatIds: [] };
  });
  return { events, put, getAgenda, stop: startAgendaSync(client.asClient()) };
}

test("new texts and deleted events show at once, and only what moves an event asks the service", async () => {
  const [walk, sync] = [randomUuid(), randomUuid()];
  const { events, put, getAgenda, stop } = signIn([
    occurrence(walk, 1, { title: "Walk" }),
    occurrence(sync, 2, { title: "Sync" }),
  ]);
  // Time for the first load at 250 ms, and for the comparison that its own `put` calls set off,
  // which must not load again.
  await vi.advanceTimersByTimeAsync(1000);
  expect(getAgenda).toHaveBeenCalledTimes(1);
  const before = agendaItems.get();

  put(occurrence(walk, 1, { title: "Night walk" }));
  expect(titles()).toEqual(["Night walk", "Sync"]);
  // An occurrence whose event didn't change stays the same object.
  expect(agendaItems.get()[1]).toBe(before[1]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(getAgenda).toHaveBeenCalledTimes(1);

  events.delKey(sync);
  expect(titles()).toEqual(["Night walk"]);
  // The deletion started the timer, and the change at 240 ms doesn't restart it. It runs out at
  // 250 ms, so the second request is there at 260 ms; a restarted timer would run until 490 ms.
  await vi.advanceTimersByTimeAsync(240);
  put(occurrence(walk, 1, { title: "Night walk", durationMin: 90 }));
  await vi.advanceTimersByTimeAsync(20);
  expect(getAgenda).toHaveBeenCalledTimes(2);
  stop();
  expect(agendaItems.get()).toEqual([]);
});

test("an event that comes while the agenda loads is asked for once more", async () => {
  const items = [occurrence(randomUuid(), 1, { title: "Walk" })];
  const { put, getAgenda, stop } = signIn(items);
  const late = occurrence(randomUuid(), 2, { title: "Late" });
  // The event arrives after the load has noted its facts, and the answer lacks it. The fingerprint
  // is made from the older facts, so the next comparison differs and asks again.
  getAgenda.mockImplementationOnce(async () => {
    put(late);
    items.push(late);
    return { items: [], manageableChatIds: [] };
  });
  await vi.advanceTimersByTimeAsync(250);
  expect(titles()).toEqual([]);
  // The timer set during the first load, at 250 ms, runs out at 500 ms; this goes on to 550 ms.
  await vi.advanceTimersByTimeAsync(300);
  expect(titles()).toEqual(["Walk", "Late"]);
  stop();
});

test("an answer for somebody who has signed out is nobody's", async () => {
  const { getAgenda, stop } = signIn([]);
  let answer = (_: unknown) => {};
  // Keeps the answer open until the test gives it, after `stop` has detached the client.
  getAgenda.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  await vi.advanceTimersByTimeAsync(250);
  stop();
  answer({ items: [occurrence(randomUuid(), 1)], manageableChatIds: [] });
  await vi.advanceTimersByTimeAsync(0);
  expect(agendaLoaded.get()).toBe(false);
});

test("an old agenda is loaded anew, every minute while that fails", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { getAgenda, stop } = signIn([]);
  // The load came 250 ms after the start, so the agenda is still just under 6 hours old.
  await vi.advanceTimersByTimeAsync(6 * hourMs);
  expect(getAgenda).toHaveBeenCalledTimes(1);
  getAgenda.mockRejectedValue(new Error("no line"));
  // A failed load leaves `loadedAt` as it was, so each of the three minute ticks finds the agenda
  // too old: 1 + 3 = 4 calls.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(getAgenda).toHaveBeenCalledTimes(4);
  stop();
});

test("of a series the running or next occurrence counts, and a call keeps a meeting alive", () => {
  const [series, once, callId] = [randomUuid(), randomUuid(), randomUuid()];
  const room = { callId: uuidFromString(callId) };
  // Ran from two hours ago until one hour ago, so only its call can keep it live.
  const over = occurrence(series, -2, room);
  const next = occurrence(series, 5);
  const items = [next, over, occurrence(series, 29), occurrence(once, 3)];
  expect(nextOccurrenceOf(items, series, start)).toBe(next);
  expect(dedupeOccurrences(items, "earliest")).toEqual([over, items[3]]);
  // The series stands first although its last occurrence, in 29 hours, is later than the single
  // event in 3.
  expect(dedupeOccurrences(items, "latest")).toEqual([items[2], items[3]]);
  const joined = (joinedAtMs: bigint) =>
    new Map([[callId, [create(CallParticipantSchema, { joinedAtMs })]]]);
  const inTime = joined(over.occursAtMs);
  expect(isOccurrenceLive(over, start, new Map())).toBe(false);
  expect(isOccurrenceLive(over, start, inTime)).toBe(true);
  // Who joins only when the meeting ends doesn't keep it alive.
  expect(isOccurrenceLive(over, start, joined(over.endsAtMs))).toBe(false);
  expect(isOccurrenceLive(next, start, inTime)).toBe(false);
});

test("days of the calendar begin at midnight also where clocks change", () => {
  // Set before the dates below are made, as they are read in the local zone.
  vi.stubEnv("TZ", "Europe/Berlin");
  const { start: first, fromMs, toMs } = calendarRange(new Date(2025, 2, 28), "week");
  expect([first.getDay(), first.getDate()]).toEqual([1, 24]);
  expect(new Date(toMs).getHours()).toBe(0);
  // Clocks go forward on Sunday, 30 March 2025, so this week from Monday the 24th has 167 hours
  // instead of 168.
  expect(toMs - fromMs).toBe((7 * 24 - 1) * hourMs);
  vi.unstubAllEnvs();
});
