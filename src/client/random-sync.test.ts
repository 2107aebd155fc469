import { create, type DescMethod } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { HistoryDirection, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { timelineStream } from "@/wire/ids";
import { startTestService, type TestService, type TestUser } from "../../service/testing";
import { ClientCore } from "./boot/client-core";
import { MemoryStorage } from "./cache/storage";
import { createOutboxStore } from "./queue/outbox-store";
import { MemoryCursorStore } from "./sync/cursor-stores";
import { windowMessages } from "./world/timeline-window";
import type { TimelineZone } from "./zones/timeline/timeline-zone";

/** One new seed and those that failed once. To try others: SEEDS=1,2,3 npx vitest run random-sync */
const seeds = process.env.SEEDS?.split(",").map(Number) ?? [
  Date.now() % 1_000_000,
  ...[606, 791, 4038],
];
const STEPS = 150;
/** With these a timeline fits into one page, so that every client loads it whole. */
const MOST_MESSAGES = 45;

let service: TestService;
let devices: Device[];
beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  devices = [];
});
afterEach(async () => {
  for (const { client } of devices) client.end();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
});

/** A person's client with two chats on screen. It can be closed and opened with what it stored. */
class Device {
  /** The random ids of its messages by timeline, in the order in which they were written. */
  readonly sent = new Map<string, string[]>();
  client: ClientCore;
  readonly #storage = new MemoryStorage();
  readonly #cursorStorage = new MemoryCursorStore();
  readonly #url = `${service.url.replace("http", "ws")}ws`;
  readonly #goodToken: string;
  #token: string;

  constructor(
    readonly user: TestUser,
    readonly chats: readonly Chat[],
  ) {
    this.#goodToken = service.tokenOf(user);
    this.#token = this.#goodToken;
    this.client = this.#open();
    devices.push(this);
  }

  #open(): ClientCore {
    const client: ClientCore = new ClientCore({
      url: this.#url,
      auth: { getToken: () => this.#token },
      // As after a sleep: a new token takes a moment.
      onAuthLost: () => void setTimeout(() => this.#renewToken(), 100),
      createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
      cursorStorage: this.#cursorStorage,
    });
    client.storage.swap(this.#storage);
    return client;
  }

  async start(): Promise<void> {
    const { client } = this;
    const { queue, intents, engine } = client;
    const [records, blobs] = [
      this.#storage.table("outbox"),
      this.#storage.blobTable("outboxBlobs"),
    ];
    queue.attachOutbox(createOutboxStore(records, blobs));
    await queue.restore();
    for (const each of Object.values(intents)) await each.restore();
    await engine.start();
    await Promise.all(this.chats.map((chat) => this.#show(client, chat)));
  }

  /** Does as a screen does: tries again until the chat is there. */
  async #show(client: ClientCore, { id, timelineId }: Chat): Promise<void> {
    client.engine.showChat(uuidToString(id) as string);
    while (client === this.client) {
      try {
        await client.engine.openChat(uuidToString(id) as string);
        await client.zones.timeline.open(uuidToString(timelineId) as string);
        return;
      } catch {
        await wait(100);
      }
    }
  }

  async reload(): Promise<void> {
    this.client.end();
    this.client = this.#open();
    await this.start();
  }

  expireToken(): void {
    this.#token = "expired";
  }

  #renewToken(): void {
    this.#token = this.#goodToken;
    this.client.sessionRenewed();
  }
}

/** The same numbers for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 8) % below;
  };
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const formatted = (text: string) => create(FormattedTextSchema, { text });
const wordsOf = ({ msgId, text, isDeleted }: Message) =>
  `${msgId} ${isDeleted ? "deleted" : text?.text}`;

function messagesOf({ world }: ClientCore, timelineId: string): Message[] {
  const window = world.tables.windows.get(timelineId);
  return window ? windowMessages(window) : [];
}

/** What the service holds of a timeline, and what it counts for this person. */
async function truthOf(user: TestUser, timelineId: string) {
  const { timeline, sync } = service.as(user);
  const { messages, reactions } = await timeline.getHistory({
    timelineId: uuidFromString(timelineId),
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  const { myReadStates } = await sync.getUserState({});
  const isHere = (row: { timelineId?: Uuid }) => uuidToString(row.timelineId) === timelineId;
  const read = myReadStates.find(isHere);
  return {
    messages: messages.map(wordsOf),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    read: `${read?.lastReadMsgId}, ${read?.unreadCount} unread`,
  };
}

/** The same of a client. */
function viewOf(client: ClientCore, timelineId: string) {
  const { windows, readStates } = client.world.tables;
  const read = readStates.get(timelineId);
  const reactions = [...(windows.get(timelineId)?.reactions.values() ?? [])];
  return {
    messages: messagesOf(client, timelineId).map(wordsOf),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    read: `${read?.lastReadMsgId}, ${read?.unreadCount} unread`,
  };
}

const failing: readonly DescMethod[] = [
  TimelineService.method.sendMessage,
  TimelineService.method.setReactions,
  TimelineService.method.markRead,
  TimelineService.method.getHistory,
  SyncService.method.getUserState,
  SyncService.method.getTimelineState,
];

type Action = (device: Device, timelineId: string) => unknown;

/** What people do, and what happens to them; what happens often stands here more than once. */
function actionsOf(random: (below: number) => number): Action[] {
  const word = () => formatted(`word ${random(1000)}`);
  const method = () => failing[random(failing.length)] as DescMethod;

  const say: Action = async (device, timelineId) => {
    if (devices.flatMap(({ sent }) => sent.get(timelineId) ?? []).length >= MOST_MESSAGES) return;
    const { timeline } = device.client.zones;
    const { randomId } = await timeline.send({ target: { timelineId }, text: word() });
    device.sent.set(timelineId, [...(device.sent.get(timelineId) ?? []), randomId]);
  };
  /** Concerns one of the last messages on the device's screen. */
  const toMessage =
    (act: (timeline: TimelineZone, timelineId: string, msgId: bigint) => unknown, isOwn = false) =>
    ({ client, user }: Device, timelineId: string) => {
      const message = messagesOf(client, timelineId)
        .filter(({ isDeleted, action }) => !isDeleted && !action)
        .filter(({ senderUserId }) => !isOwn || uuidToString(senderUserId) === user.id)
        .at(-1 - random(5));
      return message && act(client.zones.timeline, timelineId, message.msgId);
    };

  return [
    ...Array(8).fill(say),
    toMessage((timeline, timelineId, msgId) => {
      const emojis = random(3) > 0 ? [["👍", "🔥"][random(2)] as string] : [];
      return timeline.setReactions(timelineId, msgId, emojis);
    }),
    toMessage((timeline, timelineId, msgId) => timeline.edit(timelineId, msgId, word()), true),
    toMessage((timeline, timelineId, msgId) => timeline.delete(timelineId, [msgId]), true),
    toMessage((timeline, timelineId, msgId) => timeline.markRead(timelineId, msgId)),

    () => service.failNext(method(), { afterEffect: random(2) > 0, delayMs: random(100) }),
    () => setTimeout(service.hold(method()), random(200)),
    ({ user }) => service.dropSockets(user),
    ({ user }, timelineId) => {
      service.trimLog(random(2) > 0 ? timelineStream(timelineId) : { kind: "user", id: user.id });
      service.dropSockets(user);
    },
    (device) => {
      device.expireToken();
      service.dropSockets(device.user);
    },
    () => service.restart(),
    (device) => device.reload(),
  ];
}

test.each(seeds)(
  "whatever happens on the way, all clients hold what the service holds (seed %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
    const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
    const hikes = (await service.as(anna).chat.createChat(group)).chat as Chat;
    await service.as(oleg).chat.joinChat({ chatId: hikes.id });
    const toOleg = { userId: uuidFromString(oleg.id) };
    const direct = (await service.as(anna).invite.requestDm(toOleg)).chat as Chat;
    const timelineIds = [hikes, direct].map((chat) => uuidToString(chat.timelineId) as string);
    for (const user of [anna, oleg, oleg]) await new Device(user, [hikes, direct]).start();

    const actions = actionsOf(random);
    for (let step = 0; step < STEPS; step++) {
      const act = actions[random(actions.length)] as Action;
      const [device, timelineId] = [devices[random(3)] as Device, timelineIds[random(2)] as string];
      // What was refused or got lost on the way is told to the user, who may try again.
      const done = (async () => act(device, timelineId))().catch(() => {});
      // Some things happen at once, others one after another.
      await Promise.race([done, wait(random(60))]);
    }

    const isSettled = async () => {
      for (const { user, client } of devices) {
        expect(client.queue.pending.size).toBe(0);
        for (const timelineId of timelineIds) {
          expect(viewOf(client, timelineId)).toEqual(await truthOf(user, timelineId));
        }
      }
    };
    await vi.waitFor(isSettled, { timeout: 10_000, interval: 100 });

    for (const timelineId of timelineIds) {
      const { client } = devices[0] as Device;
      const arrived = messagesOf(client, timelineId).map(({ randomId }) => uuidToString(randomId));
      for (const { sent } of devices) {
        const own = sent.get(timelineId) ?? [];
        expect(arrived.filter((randomId) => randomId && own.includes(randomId))).toEqual(own);
      }
    }
  },
);

const idOf = ({ id }: { id?: Uuid }) => uuidToString(id) as string;
const stateOf = (user: TestUser) => service.as(user).sync.getUserState({});

/** People come and go, topics too. Much of it is refused: who is out can't leave. */
function comingsAndGoings(
  random: (below: number) => number,
  { forumId, groupId }: { forumId: string; groupId: string },
): (() => unknown)[] {
  const [owner, ...guests] = devices as [Device, Device, Device];
  const guestId = guests[0].user.id;
  const host = () => owner.client.zones.chats;
  const guest = () => (guests[random(2)] as Device).client.zones.chats;
  const either = () => (random(2) > 0 ? forumId : groupId);
  const topics = async () =>
    ((await stateOf(owner.user)).bundle?.chats ?? []).filter(({ kind }) => kind === ChatKind.TOPIC);

  return [
    ...Array(4).fill(() => guest().join(either())),
    ...Array(2).fill(() => guest().leave(either())),
    () => host().kick(either(), guestId),
    () => host().ban(either(), guestId),
    ...Array(2).fill(() => host().unban(either(), guestId)),
    () => host().createTopic(forumId, `Topic ${random(100)}`),
    async () => {
      const [oldest, ...others] = await topics();
      if (oldest && others.length > 1) await host().delete(idOf(oldest));
    },
    ...Array(4).fill(() => sayEverywhere(owner)),
    () => random(3) || (devices[random(3)] as Device).reload(),
  ];
}

async function sayEverywhere({ user, client }: Device): Promise<void> {
  for (const { kind, timelineId } of (await stateOf(user)).bundle?.chats ?? []) {
    if (kind === ChatKind.FORUM) continue;
    const target = { timelineId: uuidToString(timelineId) as string };
    await client.zones.timeline.send({ target, text: formatted("still here?") });
  }
}

test.each(seeds)(
  "whoever comes and goes, all clients follow the chats that are theirs (seed %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
    for (const user of [anna, oleg, oleg]) await new Device(user, []).start();
    const owner = devices[0] as Device;
    const { chats } = owner.client.zones;
    const forumId = await chats.create({ kind: "forum", title: "Workshop", handle: "workshop" });
    const groupId = await chats.create({ kind: "group", title: "Hikes", handle: "weekend_hikes" });

    const actions = comingsAndGoings(random, { forumId, groupId });
    for (let step = 0; step < STEPS; step++) {
      const act = actions[random(actions.length)] as () => unknown;
      const done = (async () => act())().catch(() => {});
      await Promise.race([done, wait(random(60))]);
    }

    const isSettled = async () => {
      for (const { user, client } of devices) {
        const { bundle, lastMessages } = await stateOf(user);
        const { tables } = client.world;
        expect([...tables.chats.keys()].sort()).toEqual(bundle?.chats.map(idOf).sort());
        for (const { timelineId, msgId } of lastMessages) {
          expect(tables.lastMessages.get(uuidToString(timelineId) ?? "")?.msgId).toBe(msgId);
        }
      }
    };
    await vi.waitFor(isSettled, { timeout: 10_000, interval: 100 });
    await sayEverywhere(owner);
    await vi.waitFor(isSettled, { timeout: 10_000, interval: 100 });
  },
);
