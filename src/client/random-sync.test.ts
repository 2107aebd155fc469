import { randomInt } from "node:crypto";
import { create, type DescMessage, type DescMethod, toJsonString } from "@bufbuild/protobuf";
import {
  type Chat,
  ChatKind,
  ChatParticipantSchema,
  ChatRoleSchema,
  ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import {
  FormattedTextSchema,
  type Message,
  PollSchema,
  PollVoteSchema,
  type ReadState,
  ScheduledMessageSchema,
  TodoSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { ContactSchema, UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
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
const failedOnce = [
  9, 791, 9241, 18, 38, 320, 606, 1073, 1084, 4038, 7005, 7033, 9154, 30027, 668046, 836172,
];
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
    await vi.waitFor(check, { interval: 100 });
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

/** A client may know that all are deleted; the service names none then. */
const wordsOfLast = (last?: Message) => (last && !last.isDeleted ? wordsOf(last) : "none");

/** What the service holds of a timeline, and what it counts for this person. */
async function truthOf(user: TestUser, timelineId: string) {
  const { timeline } = service.as(user);
  const { messages, reactions } = await timeline.getHistory({
    timelineId: uuidFromString(timelineId),
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  const { lastMessages, myReadStates, myDrafts } = await stateOf(user);
  const isHere = (row: { timelineId?: Uuid }) => uuidToString(row.timelineId) === timelineId;
  return {
    messages: messages.map(wordsOf),
    last: wordsOfLast(lastMessages.find(isHere)),
    reactions: reactions.map(({ msgId, emojis }) => `${msgId} ${emojis}`).sort(),
    read: wordsOfRead(myReadStates.find(isHere)),
    draft: myDrafts.find(isHere)?.text?.text,
  };
}

/** The same of a client. */
function viewOf(client: HeadlessClient, timelineId: string) {
  const { windows, lastMessages, readStates, drafts } = client.stores;
  const reactions = [...(windows.get(timelineId)?.reactions.values() ?? [])];
  return {
    messages: messagesOf(client, timelineId).map(wordsOf),
    last: wordsOfLast(lastMessages.get(timelineId)),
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

const timelineOf = ({ timelineId }: Chat) => uuidToString(timelineId) as string;

/** Two people with a group and a direct chat, which all their tabs show. */
async function openChats(): Promise<[hikes: Chat, direct: Chat]> {
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const hikes = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(oleg).chat.joinChat({ chatId: hikes.id });
  const toOleg = { userId: uuidFromString(oleg.id) };
  const direct = (await service.as(anna).invite.requestDm(toOleg)).chat as Chat;
  await openTabs(anna, oleg, [hikes, direct]);
  return [hikes, direct];
}

async function play(random: Random, actions: readonly Action[], chats: readonly Chat[]) {
  for (let step = 0; step < STEPS; step++) {
    const act = actions[random(actions.length)] as Action;
    const tab = tabs[random(tabs.length)] as Tab;
    const chat = chats[random(chats.length)] as Chat;
    if (tab.isReloading) continue;
    // What was refused or got lost on the way is told to the user, who may try again.
    const done = (async () => act(tab, timelineOf(chat)))().catch(() => {});
    // Some things happen at once, others one after another.
    await Promise.race([done, wait(random(60))]);
  }
}

test.each(seeds)(
  "whatever happens on the way, all clients hold what the service holds (seed %i)",
  async (seed) => {
    const random = randomFrom(seed);
    const chats = await openChats();
    const timelineIds = chats.map(timelineOf);
    await play(random, actionsOf(random), chats);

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

const recordMethods: readonly DescMethod[] = [
  ChatService.method.upsertFolder,
  ChatService.method.updateChatUserSettings,
  TimelineService.method.sendMessage,
  TimelineService.method.votePoll,
  TimelineService.method.setPin,
  SyncService.method.getUserState,
  SyncService.method.getChatState,
  SyncService.method.getTimelineState,
];

/** What people keep and change beside their messages. */
function changesOf(random: Random, group: Chat): Action[] {
  const groupId = idOf(group);
  const mention = (userId: string) =>
    create(FormattedTextSchema, {
      text: "you",
      entities: [
        { length: 3, kind: { case: "mentionName", value: { userId: uuidFromString(userId) } } },
      ],
    });
  const oneOf = <Row>(rows: Iterable<Row>): Row | undefined => {
    const all = [...rows];
    return all[random(all.length)];
  };
  /** Concerns one of the records that the tab knows. */
  const toRecord =
    <Row>(
      rowsOf: (client: HeadlessClient, timelineId: string) => Iterable<Row> | undefined,
      act: (client: HeadlessClient, row: Row, timelineId: string) => unknown,
    ): Action =>
    ({ client }, timelineId) => {
      const row = oneOf(rowsOf(client, timelineId) ?? []);
      return row && act(client, row, timelineId);
    };
  const [isChosen, options] = [() => random(2) > 0, ["a", "b"].map(formatted)];

  return [
    ...Array(3).fill(({ user, client }: Tab, timelineId: string) => {
      const other = tabs.find((tab) => tab.user !== user) as Tab;
      return client.timeline.send({ target: { timelineId }, text: mention(other.user.id) });
    }),
    ({ client }, timelineId) =>
      client.timeline.send({
        target: { timelineId },
        poll: { question: formatted("Which?"), options, multipleChoice: true },
      }),
    ({ client }, timelineId) =>
      client.timeline.send({
        target: { timelineId },
        todo: { title: formatted("Do"), items: options, othersCanComplete: true },
      }),
    toRecord(
      ({ stores }, timelineId) => stores.windows.get(timelineId)?.polls.values(),
      ({ timeline }, { msgId }, timelineId) =>
        timeline.votePoll(timelineId, msgId, [1, 2].filter(isChosen)),
    ),
    toRecord(
      ({ stores }, timelineId) => stores.windows.get(timelineId)?.todos.values(),
      ({ timeline }, { msgId }, timelineId) =>
        timeline.setTodoCompletion(timelineId, msgId, 1 + random(2), isChosen()),
    ),
    toRecord(messagesOf, ({ timeline }, { msgId }, timelineId) =>
      timeline.setPin(timelineId, msgId, isChosen()),
    ),
    toRecord(messagesOf, ({ timeline }, { msgId }, timelineId) =>
      timeline.send({ target: { timelineId }, text: formatted("so"), threadRootMsgId: msgId }),
    ),
    ({ client }, timelineId) =>
      client.timeline.schedule({ timelineId, sendAtMs: Date.now() + 1e8, text: formatted("late") }),
    toRecord(
      ({ stores }) => stores.scheduled.keys(),
      ({ timeline }, id) => timeline.cancelScheduled(id),
    ),
    ({ client }) =>
      client.chats.upsertFolder({ title: `${random(9)}`, ord: 0, chatIds: [groupId] }),
    toRecord(
      ({ stores }) => stores.folders.keys(),
      ({ chats }, id) => chats.deleteFolder(id),
    ),
    ({ client }) => client.chats.updateChatSettings(groupId, { pinned: isChosen() }),
    ({ client }) => client.chats.update(groupId, { title: `Hikes ${random(99)}` }),
    ({ client }) => client.chats.setNickname(groupId, isChosen() ? `${random(9)}` : null),
    ({ client }) =>
      client.chats.upsertRole(groupId, { name: `${random(9)}`, color: 0, permissions: [] }),
    ({ client }) => client.invites.createChatLink(groupId),
    toRecord(
      ({ stores }) => stores.invites.keys(),
      ({ invites }, id) => invites.decline(id),
    ),
    toRecord(
      ({ stores }) => stores.users.keys(),
      ({ users }, id) =>
        isChosen() ? users.addContact(id, `${random(9)}`) : users.removeContact(id),
    ),
    ({ client }) => client.users.updateSettings({ notifyPush: isChosen() }),
    toRecord(
      ({ stores }) => stores.notifications.keys(),
      ({ notifications }, id) =>
        isChosen() ? notifications.markSeen(id) : notifications.markRead([id]),
    ),
    toRecord(
      ({ stores }) => stores.notifications.keys(),
      ({ notifications }, id) => notifications.delete([id]),
    ),
    ...mishapsOf(random, recordMethods),
  ];
}

/** By kind: the records of a client, and those of the service. */
async function recordsOf({ user, client: { stores } }: Tab, chats: readonly Chat[]) {
  const { sync, notification, timeline } = service.as(user);
  const state = await sync.getUserState({});
  const invites = [...state.myInvites];
  const records: [DescMessage, Iterable<unknown> | undefined, Iterable<unknown>][] = [
    [ChatSchema, stores.chats.values(), state.bundle?.chats ?? []],
    [ContactSchema, stores.contacts.values(), state.myContacts],
    [FolderSchema, stores.folders.values(), state.myFolders],
    [ChatUserSettingsSchema, stores.chatSettings.values(), state.myChatSettings],
    [ScheduledMessageSchema, stores.scheduled.values(), state.myScheduled],
    [UserSettingsSchema, [stores.settings.get()], [state.mySettings]],
    [
      NotificationSchema,
      stores.notifications.values(),
      (await notification.listNotifications({})).notifications,
    ],
  ];
  for (const chat of chats) {
    const { me, roles, invites: ofChat } = await sync.getChatState({ chatId: chat.id });
    invites.push(...ofChat);
    const page = await timeline.getHistory({
      timelineId: chat.timelineId,
      direction: HistoryDirection.BEFORE,
      limit: 100,
    });
    const window = stores.windows.get(timelineOf(chat));
    records.push(
      [ChatParticipantSchema, [stores.chatMe.get(idOf(chat))], [me]],
      [ChatRoleSchema, stores.chatRoles.get(idOf(chat)), roles],
      [PollSchema, window?.polls.values(), page.polls],
      [PollVoteSchema, window?.myPollVotes.values(), page.myPollVotes],
      [TodoSchema, window?.todos.values(), page.todos],
    );
  }
  records.push([InviteSchema, stores.invites.values(), invites]);
  const words = (schema: DescMessage, rows: Iterable<unknown> = []) =>
    Array.from(rows, (row) => (row ? toJsonString(schema, row as never) : "none")).sort();
  return {
    known: records.map(([schema, rows]) => words(schema, rows)),
    true: records.map(([schema, , rows]) => words(schema, rows)),
    unseen: [stores.notificationState.get(), state.notificationState].map(
      (bell) => bell?.unseenCount,
    ),
  };
}

test.each(seeds)("all clients know what people keep (seed %i)", async (seed) => {
  const random = randomFrom(seed);
  const chats = await openChats();
  await play(random, changesOf(random, chats[0]), chats);
  await settled(async () => {
    for (const tab of tabs) {
      for (const chat of chats) await scroll(tab.client, timelineOf(chat));
      const { known, true: truth, unseen } = await recordsOf(tab, chats);
      expect(known).toEqual(truth);
      expect(unseen[0]).toBe(unseen[1]);
    }
  });
});
