import { create, fromBinary, toBinary } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { GetUserStateResponseSchema } from "@proto/ulmera/v1/events/service_pb";
import type { ClientStores, UlmeraClient } from "@/client/current-client";
import { applyUserState } from "@/client/sync/state-answers";
import { World } from "@/client/world/world";
import { chatListRows } from "@/derived/chats/chat-list";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { clearUpLightly, measure } from "./measure";

/*
 * What the list of chats costs: the rows with their order, worked out from the client's records as
 * they came from the service.
 */

const CHATS = 2000;

const selfId = uuidFromString(randomUuid());
const randomId = () => uuidFromString(randomUuid());
const chats = Array.from({ length: CHATS }, (_, index) => {
  const [id, timelineId] = [randomUuid(), randomUuid()];
  const ids = { id: uuidFromString(id), timelineId: uuidFromString(timelineId) };
  return { index, id, timelineId, ids, peerId: randomId(), callId: randomId(), ofCall: randomId() };
});
type BenchChat = (typeof chats)[number];

const messageIn = ({ index, ids, peerId }: BenchChat, msgId: number): Message =>
  create(MessageSchema, {
    msgId: BigInt(msgId),
    timelineId: ids.timelineId,
    senderUserId: peerId,
    text: { text: `What happened in the ${msgId}th message of this chat, in some ten words` },
    createdAtMs: 1_790_000_000_000n + BigInt(((index * 7919) % CHATS) + msgId * CHATS),
  });

/** Groups and direct chats in turn, each with its call; somebody wrote in each. */
const userState = toBinary(
  GetUserStateResponseSchema,
  create(GetUserStateResponseSchema, {
    me: { id: selfId, displayName: "Anna" },
    bundle: {
      chats: chats.map(({ index, ids, peerId, callId }) => ({
        ...ids,
        callId,
        ...(index % 2 === 0
          ? { kind: ChatKind.DIRECT, dmUserAId: selfId, dmUserBId: peerId }
          : { kind: ChatKind.GROUP, title: `Group ${index}` }),
      })),
      users: chats.map(({ index, peerId }) => ({ id: peerId, displayName: `Person ${index}` })),
    },
    calls: chats.map(({ callId, ofCall }) => ({ id: callId, timelineId: ofCall })),
    lastMessages: chats.map((chat) => messageIn(chat, 1)),
    myReadStates: chats.flatMap(({ index, ids, ofCall }) => [
      { timelineId: ids.timelineId, unreadCount: index % 3 },
      { timelineId: ofCall },
    ]),
  }),
);

function makeClient(): UlmeraClient {
  const world = new World();
  applyUserState(world, fromBinary(GetUserStateResponseSchema, userState));
  const stores = { ...world.tables, selfId: world.selfId } as unknown as ClientStores;
  return { stores } as UlmeraClient;
}

/**
 * How long it takes to read from memory what the processor doesn't have at hand: each place says where
 * the next one is, and the way goes through 8 MB in no order.
 */
function readFromMemory(): number {
  const places = Array.from({ length: 1 << 17 }, (_, index) => index * 16)
    .map((place) => [Math.random(), place] as const)
    .sort(([a], [b]) => a - b)
    .map(([, place]) => place);
  const next = new Int32Array(1 << 21);
  for (const [index, place] of places.entries()) next[place] = places[index + 1] ?? -1;
  const start = performance.now();
  for (let place = places[0] as number; place !== -1; ) place = next[place] as number;
  return ((performance.now() - start) * 1e6) / places.length;
}

// The rows are mostly that. A machine that shares its memory needs 40 ns at one time, 200 at another.
await measure("(one read from memory, for comparison)", "ns", readFromMemory);

function rowsFromNothing(): number {
  const client = makeClient();
  clearUpLightly();
  const start = performance.now();
  const rows = chatListRows(client);
  rows.listen(() => {});
  if (rows.get().length !== CHATS) throw new Error("rows are missing");
  return performance.now() - start;
}

await measure("2,000 chat rows with their order, from nothing", "ms", rowsFromNothing, 5000);

const client = makeClient();
const rows = chatListRows(client);
rows.listen(() => {});
let msgId = 1;
await measure("one changed chat among them", "ms", () => {
  msgId++;
  const chat = chats[(msgId * 31) % CHATS] as BenchChat;
  const message = messageIn(chat, msgId);
  const start = performance.now();
  client.stores.lastMessages.setKey(chat.timelineId, message);
  if (rows.get()[0]?.chatId !== chat.id) throw new Error("the chat isn't on top");
  return performance.now() - start;
});
process.exit(0);
