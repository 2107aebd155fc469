import { randomInt } from "node:crypto";
import { create, type DescMethod } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  FormattedTextSchema,
  type Message,
  type ReadState,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { HistoryDirection, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { fromStreamKey } from "@/wire/ids";
import { startTestService, type TestService, type TestUser } from "../../service/testing";
import type { HeadlessClient } from "./boot/headless-client";
import { Browser, TestTab } from "./sync/testing/test-tab";

/** A seed that failed stays. The first few are always played, all of them by `npm run random`. */
const failedOnce = [9, 791, 9241, 18, 38, 320, 606, 1073, 1084, 4038, 7005, 7033, 9154, 30027];
const { SEEDS, NEW_SEEDS } = process.env;
const newSeeds = () => Array.from({ length: Number(NEW_SEEDS) }, () => randomInt(1_000_000));
const seeds =
  SEEDS?.split(",").map(Number) ??
  (NEW_SEEDS ? [...failedOnce, ...newSeeds()] : failedOnce.slice(0, 3));
const STEPS = 150;
/** With these a timeline fits into one page, so that every client loads it whole. */
const MOST_MESSAGES = 45;

type Tab = TestTab<TestUser>;
type Random = (below: number) => number;

let service: TestService;
let tabs: Tab[];
beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  tabs = [];
  readLogs.clear();
});
afterEach(async () => {
  for (const { client } of tabs) await client.stop();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
});

/** The first person has two tabs; the second one has two as well, and a phone. */
async function openTabs(her: TestUser, him: TestUser, chats: readonly Chat[]): Promise<void> {
  const browserOf = (user: TestUser) => new Browser(user, service.tokenOf(user), service.url);
  const [hers, his, phone] = [browserOf(her), browserOf(him), browserOf(him)];
  for (const browser of [hers, his, phone, hers, his]) {
    // No two lines are alike.
    const tab = new TestTab(browser, chats, tabs.length * 10);
    tabs.push(tab);
    tab.onOpened = () => watchReadStates(tab);
    await tab.start();
  }
}

/** The same numbers for the same seed. */
function randomFrom(seed: number): Random {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 8) % below;
  };
}

/**
 * By tab: every change of its read states, with the calls behind it. A count was once wrong by one for
 * no known reason.
 */
const readLogs = new Map<Tab, string[]>();

function watchReadStates(tab: Tab): void {
  const log = readLogs.get(tab) ?? [];
  readLogs.set(tab, log);
  const { readStates } = tab.client.stores;
  log.push(`opened as ${tab.client.role}`);
  readStates.listen((timelineId = "") => {
    const callers = new Error().stack?.matchAll(
      /at (\S+) .*\/client\/((?:sync|tabs|zones|queue).*?):\d/g,
    );
    const by = [...(callers ?? [])].map(([, name, file]) => `${name} in ${file}`).join(" < ");
    log.push(`${Date.now()} ${timelineId} ${wordsOfRead(readStates.get(timelineId))} by ${by}`);
  });
}

/** Waits until the clients hold what they should, and prints how the read states came to be if not. */
async function settled(check: () => Promise<void>): Promise<void> {
  try {
    await vi.waitFor(check, { timeout: 10_000, interval: 100 });
  } catch (error) {
    for (const [index, tab] of tabs.entries()) {
      console.log(`Read states of tab ${index}:`, readLogs.get(tab)?.slice(-40).join("\n"));
    }
    throw error;
  }
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const formatted = (text: string) => create(FormattedTextSchema, { text });
const wordsOf = ({ msgId, text, isDeleted }: Message) =>
  `${msgId} ${isDeleted ? "deleted" : text?.text}`;

const messagesOf = ({ stores }: HeadlessClient, timelineId: string): readonly Message[] =>
  stores.windows.get(timelineId)?.messages ?? [];

/** Does as a screen does when somebody looks for the beginning and the end. */
async function scroll({ stores, timeline }: HeadlessClient, timelineId: string): Promise<void> {
  const { messages = [], hasOlder, atTail } = stores.windows.get(timelineId) ?? {};
  const [first, last] = [messages[0], messages.at(-1)];
  const load = (direction: "before" | "after", { msgId: anchorMsgId }: Message) =>
    timeline.loadHistory(timelineId, { direction, anchorMsgId });
  if (first && hasOlder) await load("before", first);
  if (last && !atTail) await load("after", last);
}

const idOf = ({ id }: { id?: Uuid }) => uuidToString(id) as string;
const stateOf = (user: TestUser) => service.as(user).sync.getUserState({});
/** Without a record nothing is read, and nothing unread. */
const wordsOfRead = ({ lastReadMsgId = 0n, unreadCount = 0 }: Partial<ReadState> = {}) =>
  `${lastReadMsgId}, ${unreadCount} unread`;

/** What the service holds of a timeline, and what it counts for this person. */
async function truthOf(user: TestUser, timelineId: string) {
  const { timeline } = service.as(user);
  const { messages, reactions } = await timeline.getHistory({
    timelineId: uuidFromString(timelineId),
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  const { myReadStates, myDrafts } = await stateOf(user);
  const isHere = (row: { timelineId?: Uuid }) => uuidToString(row.timelineId) === timelineId;
  return {
    messages: messages.map(wordsOf),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    read: wordsOfRead(myReadStates.find(isHere)),
    draft: myDrafts.find(isHere)?.text?.text,
  };
}

/** The same of a client. */
function viewOf(client: HeadlessClient, timelineId: string) {
  const { windows, readStates, drafts } = client.stores;
  const reactions = [...(windows.get(timelineId)?.reactions.values() ?? [])];
  return {
    messages: messagesOf(client, timelineId).map(wordsOf),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    read: wordsOfRead(readStates.get(timelineId)),
    draft: drafts.get(timelineId)?.text?.text,
  };
}

/** What happens to people, whatever they do. */
function mishapsOf(random: Random, failing: readonly DescMethod[]): ((tab: Tab) => unknown)[] {
  const method = () => failing[random(failing.length)] as DescMethod;
  return [
    () => service.failNext(method(), { afterEffect: random(2) > 0, delayMs: random(100) }),
    () => setTimeout(service.hold(method()), random(200)),
    ({ user }) => service.dropSockets(user),
    async ({ user }) => {
      const followed = (await stateOf(user)).cursors.map(({ stream }) => fromStreamKey(stream));
      const stream = random(2) > 0 ? followed[random(followed.length)] : undefined;
      service.trimLog(stream?.id ? stream : { kind: "user", id: user.id });
      service.dropSockets(user);
    },
    (tab) => {
      tab.expireToken();
      service.dropSockets(tab.user);
    },
    () => service.restart(),
    (tab) => tab.reload(),
    (tab) => tab.loseRole(),
  ];
}

const timelineMethods: readonly DescMethod[] = [
  TimelineService.method.sendMessage,
  TimelineService.method.setReactions,
  TimelineService.method.setDraft,
  TimelineService.method.clearDraft,
  TimelineService.method.markRead,
  TimelineService.method.getHistory,
  SyncService.method.getUserState,
  SyncService.method.getTimelineState,
];

type Action = (tab: Tab, timelineId: string) => unknown;

/** What people do, and what happens to them; what happens often stands here more than once. */
function actionsOf(random: Random): Action[] {
  const word = () => formatted(`word ${random(1000)}`);

  const say: Action = async (tab, timelineId) => {
    if (tabs.flatMap(({ sent }) => sent.get(timelineId) ?? []).length >= MOST_MESSAGES) return;
    const { timeline } = tab.client;
    const { randomId } = await timeline.send({ target: { timelineId }, text: word() });
    tab.sent.set(timelineId, [...(tab.sent.get(timelineId) ?? []), randomId]);
  };
  /** Concerns one of the last messages on the tab's screen. */
  const toMessage =
    (
      act: (timeline: HeadlessClient["timeline"], timelineId: string, msgId: bigint) => unknown,
      isOwn = false,
    ) =>
    ({ client, user }: Tab, timelineId: string) => {
      const message = messagesOf(client, timelineId)
        .filter(({ isDeleted, action }) => !isDeleted && !action)
        .filter(({ senderUserId }) => !isOwn || uuidToString(senderUserId) === user.id)
        .at(-1 - random(5));
      return message && act(client.timeline, timelineId, message.msgId);
    };

  return [
    ...Array(8).fill(say),
    toMessage((timeline, timelineId, msgId) => {
      const emojis = random(3) > 0 ? [["👍", "🔥"][random(2)] as string] : [];
      return timeline.setReactions(timelineId, msgId, emojis);
    }),
    ({ client }, timelineId) => client.timeline.setDraft(timelineId, word()),
    ({ client }, timelineId) => client.timeline.clearDraft(timelineId),
    toMessage((timeline, timelineId, msgId) => timeline.edit(timelineId, msgId, word()), true),
    toMessage((timeline, timelineId, msgId) => timeline.delete(timelineId, [msgId]), true),
    toMessage((timeline, timelineId, msgId) => timeline.markRead(timelineId, msgId)),
    ...mishapsOf(random, timelineMethods),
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
    await openTabs(anna, oleg, [hikes, direct]);

    const actions = actionsOf(random);
    for (let step = 0; step < STEPS; step++) {
      const act = actions[random(actions.length)] as Action;
      const [tab, timelineId] = [
        tabs[random(tabs.length)] as Tab,
        timelineIds[random(2)] as string,
      ];
      if (tab.isReloading) continue;
      // What was refused or got lost on the way is told to the user, who may try again.
      const done = (async () => act(tab, timelineId))().catch(() => {});
      // Some things happen at once, others one after another.
      await Promise.race([done, wait(random(60))]);
    }

    const isSettled = async () => {
      for (const { user, client } of tabs) {
        expect(client.stores.pendingMessages.size).toBe(0);
        for (const timelineId of timelineIds) {
          await scroll(client, timelineId);
          expect(viewOf(client, timelineId)).toEqual(await truthOf(user, timelineId));
        }
      }
    };
    await settled(isSettled);

    for (const timelineId of timelineIds) {
      const { client } = tabs[0] as Tab;
      const arrived = messagesOf(client, timelineId).map(({ randomId }) => uuidToString(randomId));
      for (const { sent } of tabs) {
        const own = sent.get(timelineId) ?? [];
        expect(arrived.filter((randomId) => randomId && own.includes(randomId))).toEqual(own);
      }
    }
  },
);

const chatMethods: readonly DescMethod[] = [
  ChatService.method.joinChat,
  ChatService.method.leaveChat,
  ChatService.method.createTopic,
  ChatService.method.deleteChat,
  TimelineService.method.sendMessage,
  TimelineService.method.markRead,
  SyncService.method.getUserState,
  SyncService.method.getChatState,
  SyncService.method.getTimelineState,
];

/** People come and go, topics too. Much of it is refused: who is out can't leave. */
function comingsAndGoings(
  random: Random,
  { forumId, groupId }: { forumId: string; groupId: string },
): (() => unknown)[] {
  const [owner, ...guests] = tabs as [Tab, Tab, Tab];
  const guestId = guests[0].user.id;
  const anyTab = () => tabs[random(tabs.length)] as Tab;
  const host = () => owner.client.chats;
  const guest = () => (guests[random(2)] as Tab).client.chats;
  const either = () => (random(2) > 0 ? forumId : groupId);
  const topics = async () =>
    ((await stateOf(owner.user)).bundle?.chats ?? []).filter(({ kind }) => kind === ChatKind.TOPIC);

  return [
    ...Array(4).fill(() => guest().join(either())),
    ...Array(2).fill(() => guest().leave(either())),
    () => host().kick(either(), guestId),
    () => host().ban(either(), guestId),
    ...Array(2).fill(() => host().unban(either(), guestId)),
    ...Array(2).fill(() => host().createTopic(forumId, `Topic ${random(100)}`)),
    async () => {
      const known = await topics();
      const topic = known[random(known.length)];
      if (topic && known.length > 2) await host().delete(idOf(topic));
    },
    ...Array(4).fill(() => sayEverywhere(owner)),
    ...Array(2).fill(() => readSomething(anyTab(), random)),
    ...mishapsOf(random, chatMethods).map((happenTo) => () => happenTo(anyTab())),
  ];
}

async function sayEverywhere({ user, client }: Tab): Promise<void> {
  for (const { kind, timelineId } of (await stateOf(user)).bundle?.chats ?? []) {
    if (kind === ChatKind.FORUM) continue;
    const target = { timelineId: uuidToString(timelineId) as string };
    await client.timeline.send({ target, text: formatted("still here?") });
  }
}

/** Reads a chat to its end, or nearly so. */
function readSomething({ client }: Tab, random: Random): unknown {
  const lastMessages = [...client.stores.lastMessages.entries()];
  const [timelineId, last] = lastMessages[random(lastMessages.length)] ?? [];
  return timelineId && last && client.timeline.markRead(timelineId, last.msgId - BigInt(random(2)));
}

test.each(seeds)(
  "whoever comes and goes, all clients follow the chats that are theirs (seed %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
    await openTabs(anna, oleg, []);
    const owner = tabs[0] as Tab;
    const { chats } = owner.client;
    const forumId = await chats.create({ kind: "forum", title: "Workshop", handle: "workshop" });
    const groupId = await chats.create({ kind: "group", title: "Hikes", handle: "weekend_hikes" });

    const actions = comingsAndGoings(random, { forumId, groupId });
    for (let step = 0; step < STEPS; step++) {
      const act = actions[random(actions.length)] as () => unknown;
      const done = (async () => act())().catch(() => {});
      await Promise.race([done, wait(random(60))]);
    }

    const isSettled = async () => {
      for (const { user, client } of tabs) {
        const { bundle, lastMessages, myReadStates } = await stateOf(user);
        const { stores } = client;
        expect([...stores.chats.keys()].sort()).toEqual(bundle?.chats.map(idOf).sort());
        // A chat that nobody has opened yet has no count.
        for (const [id, count] of stores.participantsCount.entries()) {
          const { participantsCount } = await service.as(user).sync.getChatState({
            chatId: uuidFromString(id),
          });
          expect(count).toBe(participantsCount);
        }
        for (const { timelineId, msgId } of lastMessages) {
          expect(stores.lastMessages.get(uuidToString(timelineId) ?? "")?.msgId).toBe(msgId);
        }
        for (const read of myReadStates) {
          const known = stores.readStates.get(uuidToString(read.timelineId) ?? "");
          expect(wordsOfRead(known)).toBe(wordsOfRead(read));
        }
      }
    };
    await settled(isSettled);
    await sayEverywhere(owner);
    await settled(isSettled);
  },
);
