/*
 * Runs three readers against a real test service while a random mix of messages, edits, broken
 * lines, lost places and reloads goes on, then checks that each reader ends up with what the
 * service answers. A reader is a sync engine with its own world and cursors, plus the history
 * loading that the engine leaves to its owner. Actions go through the service's own clients, so
 * the readers learn of them only by syncing. `view` and `truthOf` put both sides into the same
 * shape, which makes them comparable with one `toEqual`.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { HistoryDirection } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { TableStore } from "@/lib/store/table-store";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { chatStream, timelineStream } from "@/wire/ids";
import { createRpcClients, type RpcClients } from "@/wire/rpc-clients";
import { createRpcTransport } from "@/wire/rpc-transport";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { emptyWindow } from "../world/timeline-window";
import { mergeIntoWindow } from "../world/window-merge";
import { World } from "../world/world";
import { worldTableNames, worldTables } from "../world/world-tables";
import { MemoryCursorStore } from "./cursor-stores";
import { SyncEngine } from "./sync-engine";

let service: TestService;
let stops: (() => Promise<void>)[];
beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  stops = [];
});
// The clients stop before the service does, so none of them is still trying to reach it while it
// shuts down.
afterEach(async () => {
  for (const stop of stops) await stop();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
});

/** A client that only reads, with the newest history of the chats it shows. */
class Reader {
  readonly rpc: RpcClients;
  readonly #cursors = new MemoryCursorStore();
  world = new World();
  engine: SyncEngine;

  constructor(readonly user: TestUser) {
    const transport = createRpcTransport({
      url: `${service.url.replace("http", "ws")}ws`,
      auth: { getToken: () => service.tokenOf(user) },
      createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
    });
    // Has to be set before the engine is made, which takes its sync client from here.
    this.rpc = createRpcClients(transport);
    this.engine = this.#makeEngine();
    // Reads `this.engine` only at the end of the test, so it stops the engine of the latest reload
    // and not the first one.
    stops.push(async () => {
      await this.engine.stop();
      transport.close();
    });
  }

  #makeEngine(): SyncEngine {
    return new SyncEngine({
      world: this.world,
      sync: this.rpc.sync,
      storage: this.#cursors,
      hooks: {
        // Both calls can fail when the line breaks under them, so the rejection is caught and not
        // left unhandled. They look up `this.engine` and the world when they run, and so reach the
        // current ones after a reload.
        onMembershipGranted: (chatId) => void this.engine.openChat(chatId).catch(() => {}),
        onTimelineRecovered: (timelineId) => void this.load(timelineId).catch(() => {}),
      },
    });
  }

  /** Begins again with what the offline cache would have kept. */
  async reload(chatId: string): Promise<void> {
    // The old engine is stopped before its tables are copied, and the cursor store is kept: the
    // new engine goes on from the stored places. The new world must be in its field before
    // `#makeEngine` runs, which hands it over.
    await this.engine.stop();
    const { tables } = this.world;
    this.world = new World();
    for (const name of worldTableNames) {
      // Tables without a codec start empty, so the new engine has to do without whatever they
      // held.
      if (!worldTables[name].codec) continue;
      (this.world.tables[name] as TableStore<unknown>).hydrate(tables[name].entries());
    }
    this.engine = this.#makeEngine();
    this.engine.showChat(chatId);
    await this.engine.start();
  }

  /**
   * The order matters: the timeline's id is read from the chat's row, so the chat must be in the
   * world before its history can be loaded.
   */
  async show(chatId: string): Promise<void> {
    this.engine.showChat(chatId);
    await this.engine.openChat(chatId);
    await this.load(uuidToString(this.world.tables.chats.get(chatId)?.timelineId) as string);
  }

  async load(timelineId: string): Promise<void> {
    const page = await this.rpc.timeline.getHistory({
      timelineId: uuidFromString(timelineId),
      direction: HistoryDirection.BEFORE,
      limit: 100,
    });
    // Read after the answer has come: events may have changed the window in the meantime, and a
    // reload may have put another world in its place.
    const { windows, timelines } = this.world.tables;
    const window = windows.get(timelineId) ?? emptyWindow();
    const tail = timelines.get(timelineId)?.lastMsgId ?? 0n;
    // Copied so that the map in the stored window stays as it is. The key is message and user, so
    // a row from the page replaces the older one of the same user on the same message.
    const reactions = new Map(window.reactions);
    for (const row of page.reactions)
      reactions.set(`${row.msgId}:${uuidToString(row.userId)}`, row);
    windows.setKey(timelineId, mergeIntoWindow({ ...window, reactions }, page.messages, tail));
  }

  /** What the world says of a chat's timeline, in the same words as `truthOf`. */
  view(timelineId: string): object {
    // Messages keep the order of the slices, so a wrong order or a duplicate fails the comparison.
    // Reactions are sorted, because their order in the map depends on when they arrived.
    const { windows, readStates, lastMessages } = this.world.tables;
    const { slices = [], reactions = new Map() } = windows.get(timelineId) ?? {};
    return {
      messages: slices.flatMap(({ messages }) => messages.map(wordsOf)),
      reactions: [...reactions.values()].map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
      unread: readStates.get(timelineId)?.unreadCount,
      last: lastMessages.get(timelineId)?.msgId,
    };
  }
}

/**
 * A deleted message reads the same whatever text is left in it, such as "7 deleted".
 */
const wordsOf = ({ msgId, text, isDeleted }: Message) =>
  `${msgId} ${isDeleted ? "deleted" : text?.text}`;

/**
 * Asks the service directly, with no engine or cursor in between. The history request has the same
 * direction and limit as `Reader.load`, so both sides cover the same stretch.
 */
async function truthOf(user: TestUser, timelineId: string): Promise<object> {
  const { timeline, sync } = service.as(user);
  const state = await sync.getUserState({});
  const isHere = (row: { timelineId?: Uuid }) => uuidToString(row.timelineId) === timelineId;
  const { messages, reactions } = await timeline.getHistory({
    timelineId: uuidFromString(timelineId),
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  return {
    messages: messages.map(wordsOf),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    unread: state.myReadStates.find(isHere)?.unreadCount,
    last: state.lastMessages.find(isHere)?.msgId,
  };
}

async function makeGroup(owner: TestUser, ...members: TestUser[]) {
  const { chat } = await service
    .as(owner)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" });
  for (const member of members) await service.as(member).chat.joinChat({ chatId: chat?.id });
  return {
    chatId: uuidToString(chat?.id) as string,
    timelineId: uuidToString(chat?.timelineId) as string,
  };
}

const say = (user: TestUser, timelineId: string, text: string) =>
  service.as(user).timeline.sendMessage({
    target: { to: { case: "timelineId", value: uuidFromString(timelineId) } },
    randomId: uuidFromString(randomUuid()),
    text: { text },
  });

/** The same numbers for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  // Seed 1 gives the state 1,103,527,590; without its lowest 8 bits that is 4,310,654, so
  // `random(3)` answers 2 and `random(1000)` answers 654. `Math.imul` and `>>> 0` keep the state
  // within 32 unsigned bits.
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 8) % below;
  };
}

// A new seed for each run, shown in the title: put in here as a fixed number, it starts the same
// sequence again, though the timing on the line can still differ.
test.each([Date.now() % 1_000_000])(
  "whatever happens to the line, readers hold what the service holds (seed %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
    const { chatId, timelineId } = await makeGroup(anna, oleg);
    // Oleg reads twice, with separate worlds and cursors, so what he does must reach two clients
    // of one user alike.
    const readers = [anna, oleg, oleg].map((user) => new Reader(user));
    for (const { engine } of readers) await engine.start();
    for (const reader of readers) await reader.show(chatId);

    const timelineUuid = uuidFromString(timelineId);
    const newest = async (user: TestUser) =>
      (await service.as(user).sync.getTimelineState({ timelineId: timelineUuid })).timeline
        ?.lastMsgId ?? 0n;
    // Sending fills 5 of the 16 places, so 150 steps send about 47 messages on average, well below
    // the 100 of a history page. A restart happens in only one of four picks of its action, when
    // `random(4)` is 0.
    const actions: ((user: TestUser) => unknown)[] = [
      ...Array(5).fill((user: TestUser) => say(user, timelineId, `word ${random(1000)}`)),
      async (user) => {
        // With 10 as the newest message this picks one from 7 to 10. Early on it can name a
        // message that doesn't exist, and the refusal is swallowed by the loop.
        const msgId = (await newest(user)) - BigInt(random(4));
        const emojis = random(2) ? ["👍"] : [];
        await service.as(user).timeline.setReactions({ timelineId: timelineUuid, msgId, emojis });
      },
      async (user) => {
        const msgId = (await newest(user)) - BigInt(random(3));
        await service.as(user).timeline.editMessage({
          timelineId: timelineUuid,
          msgId,
          text: { text: `changed ${random(1000)}` },
        });
      },
      async (user) => {
        const msgIds = [(await newest(user)) - BigInt(random(3))];
        await service.as(user).timeline.deleteMessage({ timelineId: timelineUuid, msgIds });
      },
      async (user) => {
        const msgId = (await newest(user)) - BigInt(random(3));
        await service.as(user).timeline.markRead({ timelineId: timelineUuid, msgId });
      },
      () => readers[random(3)]?.engine.nudge(),
      () => readers[random(3)]?.reload(chatId),
      (user) => service.dropSockets(user),
      (user) => {
        // The place is broken first and the sockets dropped after it, since a place is handed to
        // the service when a stream is subscribed to again.
        service.breakCursor({ kind: "user", id: user.id });
        service.dropSockets(user);
      },
      (user) => {
        service.trimLog(random(2) ? timelineStream(timelineId) : chatStream(chatId));
        service.dropSockets(user);
      },
      () => random(4) || service.restart(),
      () => new Promise((resolve) => setTimeout(resolve, random(120))),
    ];
    for (let step = 0; step < 150; step++) {
      // Steps run one after another, which keeps the draws in order. Some actions return no
      // promise, so the result is wrapped before `catch` is called on it.
      const act = actions[random(actions.length)];
      // Deleted messages and those of others refuse some of it.
      await Promise.resolve(act?.(random(2) ? anna : oleg)).catch(() => {});
    }
    for (const reader of readers) {
      // Nothing is changed any more, so the truth is asked for once per reader, while the view is
      // compared again and again until the reader has caught up.
      const truth = await truthOf(reader.user, timelineId);
      await vi.waitFor(() => expect(reader.view(timelineId)).toEqual(truth), { timeout: 8000 });
    }
  },
);
