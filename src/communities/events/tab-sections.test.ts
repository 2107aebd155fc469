/*
 * Checks how occurrences are divided into upcoming and past, with each event in only one of them.
 * Items last an hour and are placed in days relative to a fixed noon, 11 May 2025 UTC, hence
 * titles such as "10th" for -1.
 */
import { create } from "@bufbuild/protobuf";
import { type AgendaItem, AgendaItemSchema } from "@proto/ulmera/v1/rpc/event_pb";
import { expect, test } from "vitest";
import { dayMs, hourMs } from "@/lib/durations";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { eventSections, withEarlier } from "./tab-sections";

const now = Date.UTC(2025, 4, 11, 12);
const [series, callId] = [randomUuid(), randomUuid()];

/**
 * Rounded because `BigInt` throws on a fraction. -0.05 days is 72 minutes ago, so that item ended
 * 12 minutes before now.
 */
const hourAt = (inDays: number, title: string, id = randomUuid()): AgendaItem =>
  create(AgendaItemSchema, {
    event: { id: uuidFromString(id), title, callId: uuidFromString(callId) },
    occursAtMs: BigInt(Math.round(now + inDays * dayMs)),
    endsAtMs: BigInt(Math.round(now + inDays * dayMs) + hourMs),
  });
const titles = (items: readonly AgendaItem[]) => items.map(({ event }) => event?.title);

test("an event is listed once, and stays while people are in its call", () => {
  const items = [
    hourAt(-8, "3rd", series),
    hourAt(-1, "10th", series),
    hourAt(6, "17th", series),
    hourAt(-0.05, "Just over"),
  ];
  // The series still has the 17th ahead, so its 3rd and 10th are left out of the past.
  const quiet = eventSections(items, [], now, new Map());
  expect([titles(quiet.upcoming), titles(quiet.past)]).toEqual([["17th"], ["Just over"]]);
  const busy = eventSections(
    items.slice(3),
    [],
    now,
    new Map([[callId, [{ joinedAtMs: 0n }] as never]]),
  );
  expect([titles(busy.upcoming), titles(busy.past)]).toEqual([["Just over"], []]);
});

test("earlier windows add only events that aren't listed yet", () => {
  const first = withEarlier([], [hourAt(-40, "Old"), hourAt(-45, "Series", series)], now);
  // "Series" is already listed from 45 days ago, so its occurrence 70 days ago adds nothing.
  const earlier = withEarlier(first, [hourAt(-70, "Series", series), hourAt(-80, "Older")], now);
  expect(titles(earlier)).toEqual(["Old", "Series", "Older"]);
  const { past } = eventSections([hourAt(6, "17th", series)], earlier, now, new Map());
  expect(titles(past)).toEqual(["Old", "Older"]);
});
