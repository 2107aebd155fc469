/*
 * Drives the whole timeline zone with a real World, send queue and intents, over a fake rpc client
 * and fake timers. The history tests first put what is known of the timeline into the world's
 * tables, then call the zone and look at the requests it made or the messages in the window.
 * Nothing sent through the queue or the intents is ever answered with data, so the tests see the
 * local effect alone. The timeline id is shared by the tests, while the world, queue, intents and
 * zone are built afresh for each.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  FormattedTextSchema,
  MessageSchema,
  ReadStateSchema,
  TimelineSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import {
  AddMessageViewsResponseSchema,
  type GetHistoryRequest,
  GetHistoryResponseSchema,
  SendMessageResponseSchema,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import type { RpcClients } from "@/wire/rpc-clients";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { MemoryStorage } from "../../cache/storage";
import { createIntents, type Intents } from "../../queue/intents";
import type { PreparedMedia } from "../../queue/pending-message";
import { SendQueue } from "../../queue/send-queue";
import { emptyWindow, refreshWindowView } from "../../world/timeline-window";
import { World } from "../../world/world";
import { createTimelineZone, type TimelineZone } from "./timeline-zone";

const [self, other, timelineId] = Array.from({ length: 3 }, randomUuid) as [string, string, string];
/**
 * Stands for a failure that passes, used where a test expects another attempt.
 */
const lineLost = new UlmeraError(StatusCode.Unavailable, "connection lost");
/**
 * The fields come last in the object, so a test can replace the sender, who is the other person by
 * default.
 */
const message = (msgId: number, fields: MessageInitShape<typeof MessageSchema> = {}) =>
  create(MessageSchema, { msgId: BigInt(msgId), senderUserId: uuidFromString(other), ...fields });
/**
 * Both ends are included: run(3, 5) gives messages 3, 4 and 5.
 */
const run = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => message(from + index));

/** Answers with the ten messages up to the anchor. */
const getHistory = vi.fn(async ({ anchorMsgId }: GetHistoryRequest) => {
  // Anchor 90 gives 81 to 90. Near the start the page is shorter: anchor 4 gives 1 to 4, since ids
  // begin at 1. The requested limit plays no part.
  const last = Number(anchorMsgId);
  return create(GetHistoryResponseSchema, { messages: run(Math.max(1, last - 9), last) });
});
const openTimeline = vi.fn(async () => {});
const rpc = {
  getHistory,
  // Message 1 gets five views and message 2 has a counter without numbers, which must leave it as
  // it was.
  addMessageViews: async () =>
    create(AddMessageViewsResponseSchema, {
      counters: [{ msgId: 1n, viewsCount: 5 }, { msgId: 2n }],
    }),
  // The chat has the other person's id, so a test can look for it in the chats table.
  sendMessage: async () =>
    create(SendMessageResponseSchema, {
      message: message(1, { timelineId: uuidFromString(timelineId) }),
      createdChat: { id: uuidFromString(other) },
    }),
};

let world: World;
let intents: Intents;
let queue: SendQueue;
let zone: TimelineZone;
beforeEach(() => {
  vi.useFakeTimers();
  coreLogger.setLevel(LogLevel.Off);
  world = new World();
  world.selfId.set(self);
  // This promise never settles, so queued messages stay in the queue where a test can read them.
  queue = new SendQueue({ send: () => new Promise(() => {}) });
  // Accepts whatever the intents deliver and does nothing with it.
  const take = vi.fn(async () => {});
  intents = createIntents(
    world,
    new MemoryStorage(),
    { sendMarkRead: take, sendDraft: take, sendSetReactions: take },
    new OperationTelemetry(),
  );
  zone = createTimelineZone({
    world,
    rpc: rpc as unknown as RpcClients["timeline"],
    queue,
    engine: { openTimeline },
    intents: () => intents,
  });
});
// The mocks live outside the tests, so their recorded calls have to be cleared, or askedFor would
// also list anchors from earlier tests.
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
  coreLogger.setLevel(LogLevel.Warn);
});

type Known = { last: number; read?: number; unread?: number; lastSender?: string };

/** The timeline as the user state tells of it: its messages are not loaded. */
function know({ last, read = 0, unread = 0, lastSender = other }: Known): void {
  // Fills the three tables together, so the newest id, the last message and the read state agree
  // with each other. No window is made.
  const id = uuidFromString(timelineId);
  const { timelines, lastMessages, readStates } = world.tables;
  timelines.setKey(timelineId, create(TimelineSchema, { id, lastMsgId: BigInt(last) }));
  lastMessages.setKey(timelineId, message(last, { senderUserId: uuidFromString(lastSender) }));
  const state = { timelineId: id, lastReadMsgId: BigInt(read), unreadCount: unread };
  readStates.setKey(timelineId, create(ReadStateSchema, state));
}
const window = () => world.tables.windows.get(timelineId);
const shownIds = () => window()?.messages.map(({ msgId }) => Number(msgId)) ?? [];
/**
 * In the order of the calls, so a test can check both which pages were asked for and that there
 * were no more.
 */
const askedFor = () => getHistory.mock.calls.map(([{ anchorMsgId }]) => Number(anchorMsgId));

// Each row holds the name, the expected anchor, what is known and the options. With 90 as the
// newest and 40 read, the anchor is 40, unless the newest message is one's own or toTail is set. A
// read position of 0 counts as never read and gives 90.
test.each([
  ["the newest message", 90, { last: 90, read: 90 }, {}],
  ["the last one read when there are newer ones", 40, { last: 90, read: 40, unread: 50 }, {}],
  ["the newest after one's own", 90, { last: 90, read: 40, unread: 50, lastSender: self }, {}],
  ["the newest in a chat never read", 90, { last: 90, unread: 90 }, {}],
  ["the newest when asked for", 90, { last: 90, read: 40, unread: 50 }, { toTail: true }],
])("a timeline opens at %s", async (_, anchor, known, options) => {
  know(known);
  await zone.open(timelineId, options);
  expect(askedFor()).toEqual([anchor]);
  expect(shownIds().at(-1)).toBe(anchor);
});

test("what is loaded is shown without asking, and what comes next is loaded ahead", async () => {
  know({ last: 90, read: 90 });
  // The two loads bring in 81 to 90 and then 31 to 40, and the later one is on screen.
  await zone.loadHistory(timelineId, { direction: "around", anchorMsgId: 90 });
  await zone.loadHistory(timelineId, { direction: "around", anchorMsgId: 40 });
  expect(shownIds().at(-1)).toBe(40);
  // With preservePosition the page that ends at 40 stays, although the newest page is loaded too.
  await zone.open(timelineId, { preservePosition: true, background: true });
  expect(shownIds().at(-1)).toBe(40);
  await zone.open(timelineId);
  expect(shownIds().at(-1)).toBe(90);
  // Still the two anchors from the explicit loads: opening moved to the newest page without a
  // request.
  expect(askedFor()).toEqual([90, 40]);
  // Loading ahead waits on a timer. It asks from 81, the oldest message of the page now shown.
  await vi.advanceTimersByTimeAsync(300);
  expect(getHistory).toHaveBeenLastCalledWith(
    expect.objectContaining({ anchorMsgId: 81n, limit: 30 }),
    expect.anything(),
  );
});

test("a timeline that is opened again and again doesn't bring in its whole history", async () => {
  know({ last: 900, read: 900 });
  // Each further page overlaps the last by its anchor and so adds nine messages. Loading ahead in
  // all twenty rounds would give about 10 + 20 × 9 = 190, well over the limit below.
  for (let time = 0; time < 20; time++) {
    await zone.open(timelineId);
    await vi.advanceTimersByTimeAsync(300);
  }
  expect(shownIds().length).toBeLessThan(100);
});

test("an empty timeline is known to be empty", async () => {
  // The timeline is known but has no last message, and that is enough to show an empty window
  // without asking.
  world.tables.timelines.setKey(timelineId, create(TimelineSchema));
  await zone.open(timelineId, { background: true });
  expect(window()).toMatchObject({ messages: [], atTail: true, hasOlder: false });
  expect(getHistory).not.toHaveBeenCalled();
});

test("pages that come together both stay, unless the chat was left meanwhile", async () => {
  know({ last: 90 });
  const load = (anchorMsgId: number, activate: boolean) =>
    zone.loadHistory(timelineId, { direction: "around", anchorMsgId, activate });
  // The pages 81 to 90 and 31 to 40 don't touch, so they stay as two slices. The one loaded with
  // activate false must not take the screen, whichever answer comes last.
  await Promise.all([load(90, true), load(40, false)]);
  expect(window()?.slices).toHaveLength(2);
  expect(shownIds().at(-1)).toBe(90);
  // The load has begun when the timeline is dropped, and its late answer must not bring the window
  // back.
  const late = load(60, true);
  world.dropTimeline(timelineId);
  await late;
  expect(window()).toBeUndefined();

  know({ last: 90 });
  // Here the timeline goes while it is being opened, which must leave no window either.
  openTimeline.mockImplementationOnce(async () => world.dropTimeline(timelineId));
  await zone.open(timelineId);
  expect(window()).toBeUndefined();
});

test("a message that something refers to is fetched once, and again when it was lost", async () => {
  know({ last: 90 });
  getHistory.mockRejectedValueOnce(lineLost);
  const ensure = async () => {
    await zone.ensureAround(timelineId, 40);
    // Moves no time on, but lets promises and timers that are already due finish before the test
    // looks.
    await vi.advanceTimersByTimeAsync(0);
  };
  await ensure();
  expect(window()).toBeUndefined();
  // The first attempt failed, so the first of these asks again and the other two find the message
  // loaded. That makes two requests in all.
  for (let time = 0; time < 3; time++) await ensure();
  expect(askedFor()).toEqual([40, 40]);
  // Without its window the message is no longer loaded, so the next call has to fetch it once
  // more.
  world.tables.windows.delKey(timelineId);
  await ensure();
  expect(shownIds()).toContain(40);
});

test("a timeline on screen that lost its history comes back as soon as it can", async () => {
  know({ last: 90 });
  // Three attempts fail and the fourth succeeds, after waits that double: 800, 1600 and 3200 ms.
  for (let time = 0; time < 3; time++) openTimeline.mockRejectedValueOnce(lineLost);
  const reopened = zone.reopen(timelineId);
  await vi.advanceTimersByTimeAsync(800 + 1600 + 3200);
  await reopened;
  expect(shownIds()).toContain(90);
});

test("posts whose numbers stay are not drawn anew", async () => {
  know({ last: 2 });
  const messages = [message(1), message(2)];
  const slices = [{ messages }];
  world.tables.windows.setKey(timelineId, refreshWindowView({ ...emptyWindow(), slices }, 2n));
  await zone.addViews(timelineId, [1, 2]);
  const counted = window();
  expect(counted?.messages).toMatchObject([{ viewsCount: 5 }, {}]);
  // Compared by identity: message 2 has to be the very same object, as an equal copy would be
  // drawn anew.
  expect(counted?.messages[1]).toBe(messages[1]);
  // The same numbers come a second time, so even the window object has to stay.
  await zone.addViews(timelineId, [1, 2]);
  expect(window()).toBe(counted);
});

test("one's own reactions are there at once, as the latest, and gone as fast", async () => {
  world.tables.windows.setKey(timelineId, emptyWindow());
  const set = vi.spyOn(intents.reactionIntents, "set");
  const key = `7:${self}`;
  await zone.setReactions(timelineId, 7, ["👍", "🎉"]);
  // The fake clock stands still unless a test moves it, so this equals the time that setReactions
  // wrote.
  const updatedAtMs = BigInt(Date.now());
  expect(window()?.reactions.get(key)).toMatchObject({ emojis: ["👍", "🎉"], updatedAtMs });
  await zone.setReactions(timelineId, 7, []);
  expect(window()?.reactions.has(key)).toBe(false);
  // Taking reactions back is passed on as an empty list, so the removal reaches the intents as
  // well.
  expect(set).toHaveBeenLastCalledWith(`${timelineId}:7`, []);
});

test("several files make an album with its text on the first", async () => {
  const file: PreparedMedia = { blob: new Blob(), mime: "", fileName: "", kind: "file" };
  const text = create(FormattedTextSchema, { text: "hi" });
  const params = { target: { timelineId }, text };
  const { randomIds } = await zone.sendWithMedia(params, [file, file]);
  const requests = queue.byTimeline(timelineId).map(({ request }) => request);
  // The ids come back in the order of the queue, so a caller can match each file to its message.
  expect(requests.map(({ randomId }) => uuidToString(randomId))).toEqual(randomIds);
  expect(requests.map((request) => request.text?.text)).toEqual(["hi", undefined]);
  expect(requests[0]?.groupedId).toEqual(requests[1]?.groupedId);
  const toPerson = zone.sendWithMedia({ target: { userId: other } }, [file]);
  await expect(toPerson).rejects.toThrow("media needs timeline");
});

test("a message to a person waits for the chat that it opens", async () => {
  const sent = await zone.send({ target: { userId: other } });
  // Id 1 comes from the fake service, and the empty queue shows that the message went there
  // directly.
  expect([sent.msgId, queue.pending.size]).toEqual([1n, 0]);
  expect(world.tables.chats.has(other)).toBe(true);
});

test("reading goes forward only", async () => {
  know({ last: 90, read: 40, unread: 50 });
  const { reads } = intents;
  const set = vi.spyOn(reads, "set");
  // 40 is already read, so this must not reach the intents; only 90 does.
  await zone.markRead(timelineId, 40);
  await zone.markRead(timelineId, 90);
  expect(set.mock.calls).toEqual([[timelineId, 90n]]);
  // The count drops from 50 to 0 at once, without an answer from the service.
  expect(world.tables.readStates.get(timelineId)?.unreadCount).toBe(0);
});
