/*
 * Checks the plain functions behind the hub: the rows of the strip, the meetings of today and the
 * room for them, the rows pointed out as fresh, the greeting and the layout of the cards. Nothing
 * is rendered and no store is needed. Agenda items are built from the schemas with times in
 * minutes around one moment, and the strip is turned into short texts, so that a whole list can be
 * compared at once.
 */
import { create } from "@bufbuild/protobuf";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { type AgendaItem, AgendaItemSchema } from "@proto/ulmera/v1/rpc/event_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { layoutMasonry, masonryColumns } from "./activity/masonry-layout";
import { timeOfDay } from "./greeting";
import { meetingRowBudget, SeenRows, todaysMeetings } from "./home/today";
import { stripRows } from "./strip-rows";

/**
 * Made from local parts, because todaysMeetings ends the day at the local midnight, which is 600
 * minutes from here.
 */
const now = new Date(2025, 4, 8, 14, 0).getTime();
const minute = 60_000;

type Meeting = { title: string; chatId?: string; callId?: string; from: number; to: number };

/** A meeting that begins and ends so many minutes from now. */
const meeting = ({ title, chatId, callId, from, to }: Meeting): AgendaItem =>
  create(AgendaItemSchema, {
    event: {
      title,
      chatId: chatId ? uuidFromString(chatId) : undefined,
      callId: callId ? uuidFromString(callId) : undefined,
    },
    occursAtMs: BigInt(now + from * minute),
    endsAtMs: BigInt(now + to * minute),
  });

const [atWork, atHome, elsewhere] = [randomUuid(), randomUuid(), randomUuid()];
const [workCall, homeCall] = [randomUuid(), randomUuid()];

/** The rows as short texts. Both calls have people in them. */
function strip(items: Meeting[], joinedCallId: string | null = null): string[] {
  const chat = (id: string, callId?: string) =>
    [id, create(ChatSchema, { callId: callId ? uuidFromString(callId) : undefined })] as const;
  // One participant with no fields set is enough for a call to count as having people in it.
  const people = [create(CallParticipantSchema)];
  const participants = new Map([workCall, homeCall].map((id) => [id, people]));
  const rows = stripRows({
    items: items.map(meeting),
    now,
    chats: new Map([chat(atWork, workCall), chat(atHome, homeCall), chat(elsewhere)]),
    calls: participants,
    callParticipants: participants,
    joinedCallId,
  });
  return rows.map((row) => {
    const name = row.kind === "call" ? (row.eventTitle ?? "call") : row.item.event?.title;
    // Each kind of row has its own flag for naming its chat. The place is added only where that
    // flag is set, so the expected lists also check that a chat isn't named again in the row that
    // follows.
    const hasChat = { meeting: "isFirst", call: "hasChatTitle", next: "hasChat" }[row.kind];
    const place = { [atWork]: "work", [atHome]: "home", [elsewhere]: "elsewhere" }[row.chatId];
    return `${row.kind} ${name}${(row as Record<string, unknown>)[hasChat] ? ` in ${place}` : ""}`;
  });
}

test("what is on stands chat by chat, a meeting with its call once, the user's own call last", () => {
  // Ended half an hour ago by the clock, yet it is expected in the strip, because people are still
  // in its call.
  const sync = { title: "Sync", chatId: atWork, callId: workCall, from: -90, to: -30 };
  const lunch = { title: "Lunch", chatId: atHome, from: -10, to: 10 };
  const next = { title: "Review", chatId: atHome, from: 20, to: 30 };
  expect(strip([sync, lunch, next])).toEqual([
    "meeting Lunch in home",
    "call call",
    "next Review",
    "call Sync in work",
  ]);
  // Now the user is in the call at home, so it moves to the end and names its chat again. The call
  // at work has no title of a meeting, as Sync isn't among the items.
  expect(strip([lunch, { ...next, chatId: elsewhere }], homeCall)).toEqual([
    "meeting Lunch in home",
    "call call in work",
    "next Review in elsewhere",
    "call call in home",
  ]);
});

test("today ends with the day, and a meeting with its end", () => {
  // 570 minutes after 14:00 is 23:30: the meeting begins today and ends tomorrow, and still
  // belongs to today. The next one begins exactly at midnight and doesn't; the one that ends
  // exactly now is over.
  const lateMinutes = 9.5 * 60;
  const items = [
    { title: "Late", from: lateMinutes, to: lateMinutes + 60 },
    { title: "Tomorrow", from: 10 * 60, to: 11 * 60 },
    { title: "Over", from: -60, to: 0 },
    { title: "On", from: -30, to: 1 },
  ].map(meeting);
  expect(todaysMeetings(items, now).map(({ event }) => event?.title)).toEqual(["On", "Late"]);
  // At 600px there is room for floor((270 - 72) / 64) = 3 rows. At 100px and 0px the room is
  // negative, and the lower bound of one row holds.
  expect([600, 100, 0].map((height) => meetingRowBudget(height, 64))).toEqual([3, 1, 1]);
});

test("rows are pointed out that came or changed since the panel was drawn", () => {
  // The device's clock is far ahead.
  const seen = new SeenRows(1000);
  const row = (id: string, updatedAtMs: bigint) => ({ id, updatedAtMs });
  // The first call only notes what is there and reports nothing.
  expect(seen.freshAmong([row("a", 1n)])).toEqual([]);
  // Once a row is known, the newest known stamp counts and the 1000 no longer does. Here that is
  // 1n: b reaches it and is new, a has kept its stamp, and the row with 0n is older, so it was
  // there before.
  expect(seen.freshAmong([row("b", 1n), row("a", 1n), row("loaded late", 0n)])).toEqual(["b"]);
  expect(seen.freshAmong([row("b", 2n)])).toEqual(["b"]);
  // A row left out of one call isn't forgotten: a was missing the last time and still doesn't
  // count as new.
  expect(seen.freshAmong([row("a", 1n), row("b", 2n)])).toEqual([]);
});

test("people greet by the hour", () => {
  // The hours stand in pairs, the last of one part of the day and the first of the next.
  expect([4, 5, 11, 12, 16, 17, 22, 23].map(timeOfDay)).toEqual([
    "night",
    "morning",
    "morning",
    "day",
    "day",
    "evening",
    "evening",
    "night",
  ]);
});

test("cards fill the shortest column, those at the end share the last one", () => {
  const cards = [
    { id: "awaiting", rank: 100 },
    { id: "live", rank: 95 },
    { id: "missed", rank: 83 },
    { id: "empty", rank: 40 },
    { id: "news", rank: 30, lane: "end" as const },
    { id: "games", rank: 10, lane: "end" as const },
  ];
  const heights = new Map(
    Object.entries({ awaiting: 100, live: 300, missed: 400, empty: 0, news: 200, games: 50 }),
  );
  const { placements, fills, totalHeight } = layoutMasonry(cards, heights, {
    count: 3,
    width: 300,
  });
  // Columns are 300px wide with gaps of 16px. After the first two cards the columns reach down to
  // 116 and 316, so the third goes under the first. The card without height gets no place, and the
  // two of the end lane stand in the last column.
  expect(Object.fromEntries(placements)).toEqual({
    awaiting: { x: 0, y: 0 },
    live: { x: 316, y: 0 },
    missed: { x: 0, y: 116 },
    news: { x: 632, y: 0 },
    games: { x: 632, y: 216 },
  });
  expect(totalHeight).toBe(516);
  // The last card of the end lane is stretched from 50px to the full height: 516 - 216 = 300.
  expect([...fills]).toEqual([["games", 300]]);
  const single = layoutMasonry(cards, heights, { count: 1, width: 300 });
  // In one column each card adds its height and a gap: 116 + 316 + 416 + 216 = 1064. The empty
  // card adds neither, and nothing is stretched.
  expect(single.placements.get("games")).toEqual({ x: 0, y: 1064 });
  expect(single.fills.size).toBe(0);
});

// Fewer cards than would fit make fewer columns and a narrower content: 1200px hold three columns,
// but two cards take two on 1120px. With no cards there is still one column.
test.each([
  [1200, 7, 3, 1200],
  [1200, 2, 2, 1120],
  [800, 1, 1, 720],
  [1560, 7, 4, 1560],
  [500, 0, 1, 500],
])("%i px with %i cards make %i columns on %i px", (width, cards, count, contentWidth) => {
  expect(masonryColumns(width, cards)).toMatchObject({ count, contentWidth });
});
