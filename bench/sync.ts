/*
 * Builds the service's answers as bytes once, then feeds them to a new World and SyncEngine in
 * each run, so encoding stays outside the times. clientOf() plays the service and hands out the
 * user state and then the batches. firstState() times the start, with or without history.
 * catchUp() opens the history and starts the engine first, then times how long the live messages
 * take to show up as unread. The pages hold messages 1 to 20 of each chat, so the live ones begin
 * at 21.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { create, fromBinary, type MessageInitShape, toBinary } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  GetUserStateResponseSchema,
  type SyncResponse,
  SyncResponseSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { createClock } from "@/client/sync/clock";
import type { SyncClient } from "@/client/sync/context";
import { SyncEngine } from "@/client/sync/sync-engine";
import { emptyWindow } from "@/client/world/timeline-window";
import { mergeIntoWindow } from "@/client/world/window-merge";
import { World } from "@/client/world/world";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { chatStream, timelineStream, toStreamKey, USER_STREAM } from "@/wire/ids";
import { clearUp, measure } from "./measure";

/*
 * How fast the client takes in what the service sends, from bytes to the world's tables, without
 * screens.
 */

const CHATS = 1000;
const PAGE = 20;
const LIVE = 10_000;
const BATCH = 100;

const self = randomUuid();
const chats = Array.from({ length: CHATS }, () => ({
  id: randomUuid(),
  timelineId: randomUuid(),
  writerId: randomUuid(),
}));
type BenchChat = (typeof chats)[number];

/**
 * The time of creation grows with msgId, so both give the same order. randomId is new at each
 * call, even for the same chat and number.
 */
const messageIn = (chat: BenchChat, msgId: number): MessageInitShape<typeof MessageSchema> => ({
  msgId: BigInt(msgId),
  timelineId: uuidFromString(chat.timelineId),
  senderUserId: uuidFromString(chat.writerId),
  randomId: uuidFromString(randomUuid()),
  text: { text: `What happened in the ${msgId}th message of this chat, in some ten words` },
  createdAtMs: 1_790_000_000_000n + BigInt(msgId),
});

/**
 * lastMsgId and lastMessages both stand at message 20, the last one in pages, so that this state
 * and the history from openHistory() agree.
 */
const userState = toBinary(
  GetUserStateResponseSchema,
  create(GetUserStateResponseSchema, {
    me: { id: uuidFromString(self), displayName: "Anna" },
    bundle: {
      chats: chats.map(({ id, timelineId }, index) => ({
        id: uuidFromString(id),
        kind: ChatKind.GROUP,
        title: `Group ${index}`,
        timelineId: uuidFromString(timelineId),
      })),
      users: chats.map(({ writerId }, index) => ({
        id: uuidFromString(writerId),
        displayName: `Person ${index}`,
      })),
    },
    timelines: chats.map(({ timelineId }) => ({
      id: uuidFromString(timelineId),
      lastMsgId: BigInt(PAGE),
    })),
    lastMessages: chats.map((chat) => messageIn(chat, PAGE)),
    myReadStates: chats.map(({ timelineId }) => ({ timelineId: uuidFromString(timelineId) })),
    cursors: [
      USER_STREAM,
      ...chats.flatMap(({ id, timelineId }) => [chatStream(id), timelineStream(timelineId)]),
    ].map((ref) => ({ stream: toStreamKey(ref), cursor: new Uint8Array(14) })),
  }),
);

const pages = chats.map((chat) =>
  Array.from({ length: PAGE }, (_, index) =>
    toBinary(MessageSchema, create(MessageSchema, messageIn(chat, index + 1))),
  ),
);

/** Messages that come after the pages, spread over some chats, in batches as the service sends them. */
function liveBatches(chatCount: number, batchSize = BATCH): Uint8Array[] {
  return Array.from({ length: LIVE / batchSize }, (_, index) => {
    // The batches go round the chats: with 100 chats, batches 0, 100 and 200 are all for chat 0.
    const chat = chats[index % chatCount] as BenchChat;
    // How many messages the chat got in earlier rounds. With 100 chats and one message a batch,
    // batch 250 is for chat 50 in round 2, so it starts at 2 and carries message 23 with seq 3.
    // With one chat and 100 a batch, batch 3 starts at 300 and carries messages 321 to 420.
    const first = Math.floor(index / chatCount) * batchSize;
    const timelineId = uuidFromString(chat.timelineId);
    const events = Array.from({ length: batchSize }, (_, offset) => {
      const message = messageIn(chat, PAGE + first + offset + 1);
      const kind = { case: "messageSent", value: { message } } as const;
      return {
        seq: BigInt(first + offset + 1),
        event: { kind: { case: "timeline", value: { timelineId, kind } } } as const,
      };
    });
    const stream = toStreamKey(timelineStream(chat.timelineId));
    const batch = { stream, events, nextCursor: new Uint8Array(14) };
    return toBinary(
      SyncResponseSchema,
      create(SyncResponseSchema, { kind: { case: "batch", value: batch } }),
    );
  });
}

/** A service at the other end of a perfect line. */
function clientOf(batches: readonly Uint8Array[]): SyncClient {
  // The bytes are decoded anew for each run, so runs share no message objects.
  return {
    getUserState: async () => fromBinary(GetUserStateResponseSchema, userState),
    getChatState: () => Promise.reject(new Error("not part of this")),
    getTimelineState: () => Promise.reject(new Error("not part of this")),
    async *sync(_, options): AsyncGenerator<SyncResponse> {
      for (const batch of batches) {
        // Each message of a socket is a task of its own.
        await nextTurn();
        yield fromBinary(SyncResponseSchema, batch);
      }
      // Keeps the stream open after the last batch until the signal aborts. Returning here would
      // end the stream while the run is still being measured.
      await new Promise((resolve) => options?.signal?.addEventListener("abort", resolve));
    },
  };
}

function openHistory(world: World): void {
  for (const [index, { timelineId }] of chats.entries()) {
    const messages: Message[] = (pages[index] ?? []).map((bytes) =>
      fromBinary(MessageSchema, bytes),
    );
    world.tables.windows.setKey(timelineId, mergeIntoWindow(emptyWindow(), messages, BigInt(PAGE)));
  }
}

async function firstState(withHistory: boolean): Promise<number> {
  const world = new World();
  const engine = new SyncEngine({ world, sync: clientOf([]) });
  // Done before the clock is read, like building the world and the engine, so that neither counts.
  clearUp();
  const start = performance.now();
  await engine.start();
  if (withHistory) openHistory(world);
  const ms = performance.now() - start;
  await engine.stop();
  return ms;
}

/** Answers how long it took, and the longest time in which nothing else could run. */
async function catchUp(
  batches: readonly Uint8Array[],
  isHidden: boolean,
): Promise<{ ms: number; longestMs: number }> {
  const world = new World();
  // Replaces hidden() alone, so that a run can pass for a page in the background or in front.
  // rateOf() asks for the former, the longest stretch for the latter.
  const clock = { ...createClock(), hidden: () => isHidden };
  const engine = new SyncEngine({ world, sync: clientOf(batches), clock });
  openHistory(world);
  clearUp();
  // Awaited before the time is read, so the start itself is left out.
  await engine.start();
  const unread = () =>
    [...world.tables.readStates.values()].reduce((sum, { unreadCount }) => sum + unreadCount, 0);
  const start = performance.now();
  let [longestMs, before] = [0, start];
  // Ends when the read states add up to 10,000 unread messages, which all come from the writers
  // and none from self. The sum over the chats at each turn is part of both times.
  while (unread() < LIVE) {
    await nextTurn();
    const now = performance.now();
    longestMs = Math.max(longestMs, now - before);
    before = performance.now();
  }
  const ms = performance.now() - start;
  await engine.stop();
  return { ms, longestMs };
}

/**
 * Built once and shared by all runs: 100 batches of 100 spread over 100 chats, 100 batches of 100
 * for one chat, and 10,000 batches of one message.
 */
const [toMany, toOne, alone] = [liveBatches(100), liveBatches(1), liveBatches(100, 1)];
/**
 * 10,000 messages in 500 ms make 20,000 a second.
 */
const rateOf = async (batches: readonly Uint8Array[]) =>
  LIVE / ((await catchUp(batches, true)).ms / 1000);

await measure("first state of 1,000 chats", "ms", () => firstState(false));
await measure("the same with 20 messages in each", "ms", () => firstState(true));
await measure("10,000 live messages in 100 chats", "messages/s", () => rateOf(toMany));
await measure("10,000 live messages in one chat", "messages/s", () => rateOf(toOne));
await measure("10,000 live messages, each alone", "messages/s", () => rateOf(alone));
await measure("longest stretch without a pause in a catch-up", "ms", async () => {
  const { longestMs } = await catchUp(toMany, false);
  return longestMs;
});
process.exit(0);
