/*
 * Checks how an edited draft becomes the fields to send: time zone and rule, start, and call. The
 * local zone is set to Tokyo while the events are in New York, so the resulting zone tells whether
 * the event's own was kept.
 */
import { create } from "@bufbuild/protobuf";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatEventSchema } from "@proto/ulmera/v1/domain/event_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hourMs } from "@/lib/durations";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { momentAt } from "@/widgets/moment/moment";
import {
  type EventDraft,
  fieldsOfDraft,
  isStartAllowed,
  repeatOf,
  startOfDraft,
} from "./event-draft";

beforeEach(() => void vi.stubEnv("TZ", "Asia/Tokyo"));
afterEach(() => void vi.unstubAllEnvs());

/**
 * 8 May 2025, 13:00:20 UTC: 09:00:20 in New York, 22:00:20 in Tokyo. The odd seconds show that an
 * untouched start comes back exactly, even if a moment is coarser than that.
 */
const start = Date.UTC(2025, 4, 8, 13, 0, 20);
const makeEvent = (rrule: string) =>
  create(ChatEventSchema, {
    id: uuidFromString(randomUuid()),
    startsAtMs: BigInt(start),
    rrule,
    timezone: "America/New_York",
  });
const weekdays = makeEvent("FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR");
const monthly = makeEvent("FREQ=MONTHLY");

const draftOf = (event: typeof weekdays, changes: Partial<EventDraft> = {}): EventDraft => ({
  title: "Standup",
  description: "",
  moment: momentAt(start),
  durationMin: 60,
  repeat: repeatOf(event),
  ...changes,
});

// Expected are the zone and the rule. The event's zone survives only if both start and repetition
// are untouched. The monthly rule matches no preset, so it yields `undefined`, whereas "once"
// yields an empty rule.
test.each([
  ["a new title", weekdays, {}, ["America/New_York", weekdays.rrule]],
  ["a later hour", weekdays, { moment: momentAt(start + hourMs) }, ["Asia/Tokyo", weekdays.rrule]],
  ["another rule", weekdays, { repeat: "daily" }, ["Asia/Tokyo", "FREQ=DAILY"]],
  ["a title of a rule by others", monthly, {}, ["America/New_York", undefined]],
  ["no repetition", monthly, { repeat: "once" }, ["Asia/Tokyo", ""]],
] as const)("a series edited elsewhere: %s", (_, event, changes, expected) => {
  const { timezone, rrule } = fieldsOfDraft(draftOf(event, changes), event, undefined);
  expect([timezone, rrule]).toEqual(expected);
});

test("an event that has begun keeps its start, and can't be moved to another past time", () => {
  // Two hours after the start. One hour after it is past and not the event's own start, so it is
  // refused; a minute from now is allowed.
  const now = start + 7_200_000;
  const isAllowed = (changes: Partial<EventDraft>) =>
    isStartAllowed(startOfDraft(draftOf(weekdays, changes), weekdays), weekdays, now);
  expect(isAllowed({})).toBe(true);
  expect(isAllowed({ moment: momentAt(start + hourMs) })).toBe(false);
  expect(isAllowed({ moment: momentAt(now + 60_000) })).toBe(true);
});

test("an event meets in the room of its chat, if there is one", () => {
  const callId = uuidFromString(randomUuid());
  const callOf = (chat: ReturnType<typeof create<typeof ChatSchema>>) => {
    // Exactly one of the two is set: the chat's call, or the flag that clears it.
    const { callId: room, clearCall } = fieldsOfDraft(draftOf(weekdays), weekdays, chat);
    return [room !== undefined, clearCall];
  };
  expect(callOf(create(ChatSchema, { callId }))).toEqual([true, undefined]);
  expect(callOf(create(ChatSchema))).toEqual([false, true]);
});
