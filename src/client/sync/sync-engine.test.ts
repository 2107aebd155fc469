/*
 * Runs `SyncEngine` against a scripted `FakeSync`, a real `World` and cursors kept in memory, to
 * check what it asks for, what it applies and how it goes on after a stream ends. `beforeEach`
 * builds these afresh, and some tests put another engine with its own clock or hooks in place. A
 * test scripts the answers, starts the engine, then sends events, refuses a place or breaks the
 * line through `sync.stream`. Timed work waits until `pass` moves the fake clock, so the order of
 * answers, breaks and passes makes up each scenario.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  GetTimelineStateResponseSchema,
  type GetUserStateResponseSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { chatStream, timelineStream, toStreamKey, USER_STREAM } from "@/wire/ids";
import { SyncPhase } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { emptyWindow } from "../world/timeline-window";
import { World } from "../world/world";
import { MemoryCursorStore } from "./cursor-stores";
import { SyncEngine } from "./sync-engine";
import { FakeSync } from "./testing/fake-sync";

const [self, other, chatId, timelineId] = Array.from({ length: 4 }, randomUuid) as [
  string,
  string,
  string,
  string,
];
/**
 * Ids inside messages are in the form that `uuidFromString` gives, while the world's tables and
 * the stream requests use the plain strings above. Mixing the two up would make a lookup miss.
 */
const chat = {
  id: uuidFromString(chatId),
  kind: ChatKind.GROUP,
  timelineId: uuidFromString(timelineId),
};
const [inChat, inTimeline] = [chatStream(chatId), timelineStream(timelineId)];
/**
 * Places in a stream are bytes. Readable text makes them show up in the requests: `+chat:…[at 3]`
 * asks to go on from the place "at 3".
 */
const bytes = (text: string) => new TextEncoder().encode(text);

/** The user's state when their group holds messages up to this one, all unread. */
const stateAt = (last: number): MessageInitShape<typeof GetUserStateResponseSchema> => ({
  me: { id: uuidFromString(self) },
  bundle: { chats: [chat] },
  timelines: [{ id: chat.timelineId, lastMsgId: BigInt(last) }],
  myReadStates: [{ timelineId: chat.timelineId, unreadCount: last }],
  cursors: [USER_STREAM, inChat, inTimeline].map((ref) => ({
    stream: toStreamKey(ref),
    cursor: bytes(`at ${last}`),
  })),
});
/**
 * `seq` is the event's number in its stream and `msgId` the message's own: `sent(1, 4)` is event
 * 1, which brings message 4. The sender is the other user, so a message not yet counted is
 * expected to raise the unread count.
 */
const sent = (seq: number, msgId = seq) => ({
  seq: BigInt(seq),
  event: {
    kind: {
      case: "timeline",
      value: {
        timelineId: chat.timelineId,
        kind: {
          case: "messageSent",
          value: { message: { msgId: BigInt(msgId), senderUserId: uuidFromString(other) } },
        },
      },
    },
  } as const,
});

/**
 * Has no `seq`: the caller wraps it with the number that the event should have.
 */
const deletion = (msgId: number) => {
  const kind = { case: "messageDeleted", value: { msgId: BigInt(msgId) } } as const;
  return { kind: { case: "timeline", value: { timelineId: chat.timelineId, kind } } } as const;
};

/**
 * The cast to `never` switches off type checking of the event, so a misspelt case in `kind` goes
 * unnoticed by the compiler.
 */
const inUserStream = (seq: number, kind: object) => ({
  seq: BigInt(seq),
  event: { kind: { case: "user", value: { kind } } } as never,
});
const granted = { case: "membershipGranted", value: { chat } };
const revoked = { case: "membershipRevoked", value: { chatId: chat.id } };

/**
 * `Unavailable` is among the codes that say nothing about the stream asked for, so a recovery that
 * fails with it passes the error on and keeps the stream among the lost ones.
 */
const lineLost = new UlmeraError(StatusCode.Unavailable, "connection lost");
/**
 * Counts as a refusal both by its code and by its chat detail, so a recovery that meets it drops
 * the stream instead of trying again.
 */
const refused = new UlmeraError(
  StatusCode.PermissionDenied,
  "not yours",
  create(DomainErrorSchema, {
    detail: { case: "chat", value: { kind: { case: "notParticipant", value: {} } } },
  }),
);
/**
 * The code alone would already park the loop, with the reason "rejected". The `sessionRevoked`
 * detail turns the reason into "revoked".
 */
const sessionEnded = new UlmeraError(
  StatusCode.Unauthenticated,
  "signed out",
  create(DomainErrorSchema, {
    detail: { case: "auth", value: { kind: { case: "sessionRevoked", value: {} } } },
  }),
);
/** Fails once, then answers. */
const after = <Answer>(error: unknown, answer: () => Answer) => {
  let isFirst = true;
  return () => {
    if (!isFirst) return answer();
    // Cleared before the throw, since nothing after it runs: otherwise the second call would fail
    // as well.
    isFirst = false;
    throw error;
  };
};

let sync: FakeSync;
let world: World;
let storage: MemoryCursorStore;
let engine: SyncEngine;
/**
 * Shared by the tests. `afterEach` clears the recorded calls, so a check on `mock.calls` sees
 * those of its own test.
 */
const hooks = {
  onAuthLost: vi.fn(),
  onTimelineRecovered: vi.fn(),
  onEvent: vi.fn(),
};
/** Timers stand still, so every pause has to be asked for. */
const clock = {
  // Looks up `Date.now` at each call. The object is made before the timers are faked, so a stored
  // reference to the function would keep reading the real time.
  now: () => Date.now(),
  defer: (work: () => void, ms: number) => void setTimeout(work, ms),
  hidden: () => true,
};
/**
 * Lets promise callbacks run between timers. `pass(0)` moves no time, yet fires what is due now
 * and lets scripted answers arrive.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const unread = () => world.tables.readStates.get(timelineId)?.unreadCount;

beforeEach(() => {
  vi.useFakeTimers();
  // With a fixed draw, delays that depend on chance come out the same in each run, and the passes
  // below can be exact.
  vi.spyOn(Math, "random").mockReturnValue(2 / 3);
  // Many tests break streams on purpose, and the warnings about it would fill the output.
  coreLogger.setLevel(LogLevel.Off);
  sync = new FakeSync();
  sync.userState = () => stateAt(3);
  world = new World();
  storage = new MemoryCursorStore();
  engine = new SyncEngine({ world, sync, storage, hooks, clock });
});
afterEach(async () => {
  // Comes first, while the fake timers that the engine's work was scheduled on are still in place.
  // Some tests have stopped their engine themselves by now, so `stop` must bear a second call.
  await engine.stop();
  coreLogger.setLevel(LogLevel.Warn);
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

test("goes on from the stored places, and counts nothing twice", async () => {
  // The chat's place is left out on purpose: the engine has to take that one from the user's
  // state, hence `[at 3]` next to two `[old]` in the requests.
  await storage.save(
    new Map([
      ["user:", bytes("old")],
      [`timeline:${timelineId}`, bytes("old")],
    ]),
  );
  await engine.start();
  await pass(0);
  expect(sync.stream.requests).toEqual([
    "+user:[old]",
    `+chat:${chatId}[at 3]`,
    `+timeline:${timelineId}[old]`,
  ]);
  // The state already counts messages 1 to 3, so of these four just the last one raises the count,
  // from 3 to 4.
  sync.stream.sendEvents(inTimeline, [sent(1), sent(2), sent(3), sent(4)], "at 4");
  await pass(0);
  // Message 4 comes again and must not count; 5 does, which makes 5. No place is sent along, so
  // the stored one stays "at 4" although message 5 was applied.
  sync.stream.sendEvents(inTimeline, [sent(4), sent(5)]);
  await pass(0);
  expect(unread()).toBe(5);
  expect((await storage.load()).get(`timeline:${timelineId}`)).toEqual(bytes("at 4"));
});

// `asked` counts the questions of both starts. The first start takes one, so 1 means that the
// second start went on without a state, and 2 that it needed a new one.
test.each<[what: string, change: () => unknown, asked: number]>([
  ["nothing is missing", () => {}, 1],
  ["the last master waited for a state", () => world.stateNeed.set("on top"), 2],
  ["a chat was about to be opened", () => storage.save(new Map([["user:", bytes("at 3")]])), 2],
])("goes on where another tab was: %s", async (_, change, asked) => {
  await engine.start();
  await pass(0);
  sync.stream.sendEvents(inTimeline, [sent(4), sent(5)], "at 5");
  await pass(0);
  await engine.stop();
  // As that tab's world, which this one has copied by now, was before the last event.
  await storage.save(
    new Map([...(await storage.load()), [`timeline:${timelineId}`, bytes("at 4")]]),
  );
  // Has to come after the save above: the last case stores a set that names the user's place
  // alone, and would be overwritten otherwise.
  await change();
  sync.userState = () => stateAt(5);
  hooks.onEvent.mockClear();

  await engine.start();
  await pass(0);
  expect(sync.asked).toHaveLength(asked);
  expect(sync.stream.requests).toHaveLength(3);
  sync.stream.sendEvents(inTimeline, [sent(5), sent(6)], "at 6");
  await pass(0);
  // Message 5 is reported to the hook again although it no longer counts: two calls, but the
  // unread count goes from 5 to 6, not to 7.
  expect(hooks.onEvent).toHaveBeenCalledTimes(2);
  expect(unread()).toBe(6);
});

test("what is stored of a chat without its place is asked for again", async () => {
  await storage.save(new Map([["user:", bytes("old")]]));
  // These rows stand for what an earlier session kept. Without a stored place for the chat and its
  // timeline there is no telling what has happened since, so they can't pass for loaded.
  world.tables.chatRoles.setKey(chatId, []);
  world.tables.othersRead.setKey(timelineId, 1n);
  world.tables.windows.setKey(timelineId, emptyWindow());
  world.tables.lastMessages.setKey(timelineId, create(MessageSchema, { msgId: 3n }));
  await engine.start();
  expect(world.tables.windows.has(timelineId)).toBe(false);
  expect(world.tables.lastMessages.has(timelineId)).toBe(false);
  await engine.openChat(chatId);
  expect(sync.asked).toEqual(["user", "chat", "timeline"]);
});

test("a chat that the user's state no longer names goes, unless it came after the question", async () => {
  await storage.save(new Map([["user:", bytes("old")]]));
  const chats = [randomUuid(), randomUuid()] as const;
  const keep = (id: string) => create(ChatSchema, { ...chat, id: uuidFromString(id) });
  world.tables.chats.setKey(chats[0], keep(chats[0]));
  // The second chat enters the table while the question is being answered. The state can't know of
  // it, so its absence there proves nothing; the first chat was there before, and goes.
  sync.userState = () => {
    world.tables.chats.setKey(chats[1], keep(chats[1]));
    return stateAt(3);
  };
  await engine.start();
  expect([...world.tables.chats.keys()].sort()).toEqual([chats[1], chatId].sort());
});

test("a start without a line keeps the world, and catches up before the first stream", async () => {
  world.tables.windows.setKey(timelineId, emptyWindow());
  sync.userState = after(lineLost, () => stateAt(3));
  await engine.start();
  // `start` resolves although its question failed. The old window is still there, and no stream
  // has been opened without a state.
  expect([world.tables.windows.size, sync.streams.length]).toEqual([1, 0]);
  await pass(0);
  expect([engine.phase.get(), unread(), sync.streams.length]).toEqual([SyncPhase.Live, 3, 1]);
});

test("a lost place in the user's own stream costs the world only once the new one is there", async () => {
  await engine.start();
  engine.showChat(chatId);
  await engine.openChat(chatId);
  engine.setPresenceInterest("profile", [other]);
  await pass(200);
  expect(sync.stream.requests.at(-1)).toBe("focus 1");

  // The first question for the new state fails, which leaves a gap to look into: after 60 ms the
  // old count of 3 must still stand, and after 160 ms the new one of 8.
  sync.userState = after(lineLost, () => stateAt(8));
  sync.stream.refuse(USER_STREAM, "cursorExpired");
  await pass(60);
  expect([engine.phase.get(), unread(), world.tables.chats.size]).toEqual([
    SyncPhase.Reconnecting,
    3,
    1,
  ]);
  await pass(100);
  expect(unread()).toBe(8);
  // The order of the requests doesn't matter here, so both sides are sorted.
  expect(sync.stream.requests.sort()).toEqual(
    ["focus 1", `+chat:${chatId}[at 8]`, `+timeline:${timelineId}[at 8]`, "+user:[at 8]"].sort(),
  );
  expect(world.tables.chatRoles.has(chatId)).toBe(true);
  expect(hooks.onTimelineRecovered).toHaveBeenLastCalledWith(timelineId);
});

test("a chat that was being opened when the world began anew is asked for again", async () => {
  await engine.start();
  await pass(0);
  engine.showChat(chatId);
  // Leaves the opening half done: the chat's state is in, but the question for its timeline never
  // gets an answer. That is also why `openChat` isn't awaited below.
  vi.spyOn(sync, "getTimelineState").mockReturnValueOnce(new Promise(() => {}));
  void engine.openChat(chatId);
  await pass(0);
  expect(world.tables.chatRoles.has(chatId)).toBe(true);
  sync.stream.refuse(USER_STREAM, "cursorExpired");
  await pass(100);
  expect(world.tables.chatRoles.has(chatId)).toBe(true);
});

test("the bell counts once what the state counts and the stream brings", async () => {
  const withUnseen = (unseenCount: number) => () =>
    Object.assign(stateAt(3), { notificationState: { unseenCount } });
  sync.userState = withUnseen(1);
  await engine.start();
  await pass(0);
  const arrives = { case: "notificationUpserted", value: { notification: { id: chat.id } } };
  sync.userState = withUnseen(2);
  await engine.stop();
  await engine.start();
  await pass(0);
  sync.stream.sendEvents(USER_STREAM, [inUserStream(1, arrives)]);
  await pass(0);
  // Two is right whether the second start keeps the old count of 1 and adds the event, or takes a
  // new state that counts 2 already. Three would mean that one notification was counted twice.
  expect(world.notificationState.get()?.unseenCount).toBe(2);
});

test("a recovery that fails with the line is made good over the next one", async () => {
  await engine.start();
  engine.showChat(chatId);
  world.tables.windows.setKey(timelineId, emptyWindow());
  await engine.openChat(chatId);
  world.tables.lastMessages.setKey(timelineId, create(MessageSchema, { msgId: 3n }));
  // Names no `lastMessage`, which makes the recovery delete the stored one. The first attempt
  // fails with the line; the second one gets this answer over the next line.
  sync.timelineState = after(lineLost, () => ({
    timeline: { id: chat.timelineId, lastMsgId: 9n },
    cursor: { cursor: bytes("new") },
  }));
  sync.userState = () => stateAt(9);
  // Looks at the moment of the call: the old window must be gone by then, or history loaded in the
  // hook would be deleted right after.
  hooks.onTimelineRecovered.mockImplementationOnce((id) => {
    expect(world.tables.windows.has(id)).toBe(false);
    world.tables.windows.setKey(id, emptyWindow());
  });
  sync.stream.refuse(inTimeline, "cursorInvalid");
  await pass(0);
  expect(engine.phase.get()).toBe(SyncPhase.Reconnecting);
  await pass(200);
  // The failed attempt must not be reported, so there is one call for two attempts.
  expect(hooks.onTimelineRecovered.mock.calls).toEqual([[timelineId]]);
  expect(sync.stream.requests).toContain(`+timeline:${timelineId}[new]`);
  // Without a place the stream isn't asked for, or it would begin at its first message.
  const requests = sync.streams.flatMap((stream) => stream.requests);
  expect(requests).not.toContain(`+timeline:${timelineId}[]`);
  // No event told of the messages in between, but the state behind them counts them.
  expect(unread()).toBe(9);
  // Nor did one tell that the last message was deleted.
  expect(world.tables.lastMessages.has(timelineId)).toBe(false);
});

test("a guest's history is loaded again when its place in the stream was lost", async () => {
  // Takes the place of the engine from `beforeEach`, which was never started. It has no `storage`,
  // and the timeline that it follows is named in `guest`.
  engine = new SyncEngine({ world, sync, hooks, clock, guest: { selfId: self, timelineId } });
  await engine.start();
  await pass(0);
  sync.stream.refuse(inTimeline, "cursorExpired");
  await pass(0);
  expect(hooks.onTimelineRecovered.mock.calls).toEqual([[timelineId]]);
});

/** The timeline's place in the stream is lost. Its new state comes when the given function is called. */
async function beginRecovery(): Promise<() => void> {
  let answer = () => {};
  // Holds back the next answer alone; later questions go to the fake service again.
  vi.spyOn(sync, "getTimelineState").mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answer = () => resolve(create(GetTimelineStateResponseSchema));
      }),
  );
  sync.stream.refuse(inTimeline, "cursorExpired");
  await pass(0);
  // Reads `answer` when called. Returning the variable itself would hand out the empty function if
  // the question had not been asked yet.
  return () => answer();
}

test("a timeline recovered behind the state that counts its messages needs another state", async () => {
  await engine.start();
  await engine.openChat(chatId);
  const recover = await beginRecovery();
  // A chat that isn't followed yet makes the next stream begin with a state.
  const fresh = { ...chat, id: uuidFromString(other), timelineId: uuidFromString(self) };
  world.tables.chats.setKey(other, create(ChatSchema, fresh));
  sync.stream.break(lineLost);
  await pass(0);
  // Opens a gap between the first state and the next stream: the recovery ends while the places
  // are being saved. No event is sent, so a count of 4 can come just from a state asked for after
  // this point.
  vi.spyOn(storage, "save").mockImplementationOnce(async () => {
    sync.userState = () => stateAt(4);
    recover();
    await new Promise((resolve) => setTimeout(resolve, 10));
  });
  await pass(200);
  expect([unread(), engine.phase.get()]).toEqual([4, SyncPhase.Live]);
});

test.each(["waits", "is done"])(
  "places are kept with what was applied, also while a recovery %s",
  async (state) => {
    await engine.start();
    await engine.openChat(chatId);
    if (state === "waits")
      vi.spyOn(sync, "getTimelineState").mockReturnValue(new Promise(() => {}));
    // A batch without events still moves the chat's place, and that must be stored even if the
    // timeline's recovery hangs.
    sync.stream.sendEvents(inChat, [], "next");
    sync.stream.refuse(inTimeline, "cursorExpired");
    await pass(0);
    expect((await storage.load()).get(`chat:${chatId}`)).toEqual(bytes("next"));
  },
);

test("a recovery that a new beginning overtook leaves the new history alone", async () => {
  await engine.start();
  await engine.openChat(chatId);
  const answer = await beginRecovery();
  sync.stream.break(lineLost);
  await pass(100);
  sync.stream.refuse(USER_STREAM, "cursorExpired");
  await pass(100);
  // One stream from the start, one after the break, and one after the new beginning.
  expect(sync.streams).toHaveLength(3);
  world.tables.windows.setKey(timelineId, emptyWindow());
  // By now the timeline is no longer among the lost ones, so `#fetchTimeline` returns before it
  // deletes the window. Without that check the late answer would wipe the history just set.
  answer();
  await pass(0);
  expect(world.tables.windows.has(timelineId)).toBe(true);
});

test("only a refusal ends a stream that can't be recovered", async () => {
  await engine.start();
  await engine.openChat(chatId);
  // Set after the chat was opened, so the refusal hits the recovery and not the opening.
  sync.chatState = () => {
    throw refused;
  };
  sync.stream.refuse(inChat, "cursorExpired");
  await pass(0);
  engine.nudge();
  await pass(100);
  expect(sync.streams).toHaveLength(2);
  expect(sync.stream.requests).toEqual(["+user:[at 3]", `+timeline:${timelineId}[at 3]`]);
});

test("a chat that was left is followed no more, and comes back whole", async () => {
  await engine.start();
  await engine.openChat(chatId);
  await pass(0);
  const updated = {
    seq: 1n,
    event: {
      kind: {
        case: "chat",
        value: {
          chatId: chat.id,
          kind: { case: "updated", value: { chat } },
        },
      },
    },
  } as const;
  // The events were on their way when the user left.
  sync.stream.sendEvents(inChat, [updated]);
  // Sent behind an update that carries the whole chat. Applying that update late must not put the
  // chat back into the table.
  sync.stream.sendEvents(USER_STREAM, [inUserStream(1, revoked)]);
  engine.dropChat(chatId);
  await pass(0);
  expect(world.tables.chats.size).toBe(0);
  expect(sync.stream.requests.slice(3)).toEqual([`-chat:${chatId} -timeline:${timelineId}`]);

  world.tables.chats.setKey(chatId, create(ChatSchema, chat));
  sync.asked.length = 0;
  // Both states are asked for again: what was known before the user left doesn't count as loaded.
  await engine.openChat(chatId);
  expect(sync.asked).toEqual(["chat", "timeline"]);
});

test("a chat joined again opens once, behind the events of having left it", async () => {
  const onMembershipGranted = (id: string) => void engine.openChat(id);
  // Ignores the delay asked for and waits 10 ms, so `pass(0)` leaves deferred work undone and the
  // chat is opened again while it is still waiting.
  const busy = { ...clock, defer: (work: () => void) => void setTimeout(work, 10) };
  engine = new SyncEngine({ world, sync, clock: busy, hooks: { onMembershipGranted } });
  await engine.start();
  await engine.openChat(chatId);
  await pass(0);
  engine.dropChat(chatId);
  sync.stream.sendEvents(USER_STREAM, [inUserStream(1, revoked), inUserStream(2, granted)]);
  await pass(0);
  world.tables.chats.setKey(chatId, create(ChatSchema, chat));
  // The opening may need the fake clock to move, so awaiting it alone could hang. The hook opens
  // the same chat too, and yet each stream is asked for once.
  await Promise.all([engine.openChat(chatId), pass(100)]);
  expect(sync.stream.requests.slice(3)).toEqual([
    `-chat:${chatId} -timeline:${timelineId}`,
    `+chat:${chatId}[]`,
    `+timeline:${timelineId}[]`,
  ]);
  await engine.stop();
});

const joined = (seq: number) => {
  const value = { participant: { userId: uuidFromString(other) } };
  const kind = { case: "participantJoined", value } as const;
  const event = { kind: { case: "chat", value: { chatId: chat.id, kind } } } as const;
  return { seq: BigInt(seq), event };
};

test("who came into a chat while there was no line is counted once", async () => {
  await engine.start();
  await pass(0);
  sync.stream.end();
  await pass(0);
  const tellEvents = () => sync.stream.sendEvents(inChat, [joined(1)]);
  sync.chatState = () => ({ participantsCount: 12 });
  // Taken before the spy is set; afterwards it would be the spy itself, and the mock would call
  // itself without end.
  const ask = sync.getChatState.bind(sync);
  let letGo = () => {};
  const isLetGo = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // The one-time implementation at the end of the chain answers the first question, which waits
  // for `letGo`. Later questions get the general one, where the event overtakes the answer.
  vi.spyOn(sync, "getChatState")
    .mockImplementation(async () => {
      // Over the new line they come before the answer.
      tellEvents();
      await new Promise((resolve) => setTimeout(resolve, 10));
      return ask();
    })
    .mockImplementationOnce(() => isLetGo.then(ask));
  const opening = engine.openChat(chatId);
  await pass(100);
  expect(sync.streams).toHaveLength(2);
  letGo();
  await pass(0);
  tellEvents();
  await Promise.all([opening, pass(100)]);
  // The service's 12 includes the one who joined, so 13 would mean counting them twice.
  expect(world.tables.participantsCount.get(chatId)).toBe(12);
});

test("who comes into a forum while the state of its new topic is on its way is counted once", async () => {
  // Deferred work waits 20 ms and the answer takes 10, so the join is still waiting when the state
  // that counts it arrives.
  const busy = { ...clock, defer: (work: () => void) => void setTimeout(work, 20) };
  engine = new SyncEngine({ world, sync, clock: busy });
  await engine.start();
  await pass(0);
  const topicId = randomUuid();
  // The join is sent in the parent chat's stream, while the count checked is the topic's.
  const topic = { id: uuidFromString(topicId), kind: ChatKind.TOPIC, parentChatId: chat.id };
  world.tables.chats.setKey(topicId, create(ChatSchema, topic));
  sync.chatState = () => ({ participantsCount: 12 });
  const ask = sync.getChatState.bind(sync);
  vi.spyOn(sync, "getChatState").mockImplementation(async () => {
    sync.stream.sendEvents(inChat, [joined(1)]);
    await new Promise((resolve) => setTimeout(resolve, 10));
    return ask();
  });
  await Promise.all([engine.openChat(topicId), pass(200)]);
  expect(world.tables.participantsCount.get(topicId)).toBe(12);
  await engine.stop();
});

test("who comes into a chat while its state is on its way is counted once", async () => {
  const busy = { ...clock, defer: (work: () => void) => void setTimeout(work, 10) };
  engine = new SyncEngine({ world, sync, clock: busy });
  await engine.start();
  await pass(0);
  sync.chatState = () => ({ participantsCount: 12 });
  sync.stream.sendEvents(inChat, [joined(1)]);
  await pass(0);
  const opening = engine.openChat(chatId);
  await pass(0);
  sync.stream.sendEvents(inChat, [joined(2)]);
  await Promise.all([opening, pass(100)]);
  // The first join came before the question and is part of the 12; the second came after the
  // opening began and adds one.
  expect(world.tables.participantsCount.get(chatId)).toBe(13);
  await engine.stop();
});

test("who joins again while the first opening still runs gets the chat's state anew", async () => {
  sync.userState = () => ({ me: { id: uuidFromString(self) } });
  // The first opening is going to be refused; without the `catch` that would be an unhandled
  // rejection.
  const onMembershipGranted = (id: string) => void engine.openChat(id).catch(() => {});
  engine = new SyncEngine({ world, sync, clock, hooks: { onMembershipGranted } });
  await engine.start();
  await pass(0);
  // The user was out again when the service got the first question.
  let answer = () => {};
  vi.spyOn(sync, "getChatState").mockImplementationOnce(
    () =>
      new Promise((_, reject) => {
        answer = () => reject(refused);
      }),
  );
  sync.stream.sendEvents(USER_STREAM, [inUserStream(1, granted)]);
  await pass(0);
  // Out and in again while the first question is still open. Its refusal is about the earlier
  // membership and must not settle the second opening.
  sync.stream.sendEvents(USER_STREAM, [inUserStream(2, revoked), inUserStream(3, granted)]);
  await pass(0);
  answer();
  await pass(10);
  expect(world.tables.chatRoles.has(chatId)).toBe(true);
  expect(sync.stream.requests.slice(-2)).toEqual([
    `+chat:${chatId}[]`,
    `+timeline:${timelineId}[]`,
  ]);
  await engine.stop();
});

test("a chat that couldn't be opened because the line broke comes with the next line", async () => {
  await engine.start();
  await pass(0);
  const fresh = { ...chat, id: uuidFromString(other), timelineId: uuidFromString(self) };
  world.tables.chats.setKey(other, create(ChatSchema, fresh));
  sync.asked.length = 0;
  engine.nudge();
  await pass(100);
  // One question for the user's state covers the new chat; it isn't asked for on its own.
  expect(sync.asked).toEqual(["user"]);
});

test("a chat that the user comes into is followed with the timeline of its call", async () => {
  sync.userState = () => ({ me: { id: uuidFromString(self) } });
  await engine.start();
  await pass(0);
  const ofCall = randomUuid();
  const call = { id: uuidFromString(randomUuid()), timelineId: uuidFromString(ofCall) };
  sync.chatState = () => ({ call });
  world.tables.chats.setKey(chatId, create(ChatSchema, { ...chat, callId: call.id }));
  await engine.openChat(chatId);
  await pass(0);
  expect(sync.stream.requests.slice(1)).toEqual([
    `+chat:${chatId}[]`,
    `+timeline:${timelineId}[]`,
    `+timeline:${ofCall}[]`,
  ]);
});

test("a timeline opened twice at once is asked for once, and goes on where the state ends", async () => {
  await engine.start();
  const strange = randomUuid();
  sync.timelineState = () => ({ cursor: { cursor: bytes("end") } });
  // Two openings at the same time must share one question, and lead to a single request that
  // starts at the place "end".
  await Promise.all([engine.openTimeline(strange), engine.openTimeline(strange)]);
  await engine.openTimeline(strange);
  // This one is followed already: its events may still be on their way.
  await engine.openTimeline(timelineId);
  expect(sync.asked).toEqual(["user", "timeline", "timeline"]);
  await pass(0);
  expect(sync.stream.requests.slice(3)).toEqual([`+timeline:${strange}[end]`]);
});

test("a refused session waits for a new one, whatever else happens", async () => {
  await engine.start();
  await pass(0);
  sync.stream.break(sessionEnded);
  await pass(0);
  // Cuts a pause short, but a parked loop isn't in a pause: even a minute later there is still one
  // stream.
  engine.nudge();
  await pass(60_000);
  expect([engine.phase.get(), sync.streams.length]).toEqual([SyncPhase.Reconnecting, 1]);
  expect(hooks.onAuthLost.mock.calls).toEqual([["revoked", ""]]);
  // Ends the parking. The loop then goes straight to the next stream, so no time has to pass.
  engine.resumeAuth();
  await pass(0);
  expect([engine.phase.get(), sync.streams.length]).toEqual([SyncPhase.Live, 2]);
});

test("a session renewed while the old one is being refused isn't waited for again", async () => {
  await engine.start();
  await pass(0);
  // Counted while the stream is open, so when the refusal comes the loop sees that the session has
  // changed since and opens the next stream without parking.
  engine.resumeAuth();
  sync.stream.break(sessionEnded);
  await pass(0);
  expect([engine.phase.get(), sync.streams.length]).toEqual([SyncPhase.Live, 2]);
});

test.each([
  ["what can't be applied", () => vi.spyOn(world, "touchTimeline")],
  ["what a listener failed at", () => hooks.onEvent],
])("%s ends the stream, and nothing is applied twice", async (_, step) => {
  await engine.start();
  await pass(0);
  // Set up after the start, so calls made during it can't use up the two implementations. The
  // first event gets through and the second one fails.
  step()
    .mockImplementationOnce(() => {})
    .mockImplementationOnce(() => {
      throw new Error("broken");
    });
  sync.stream.sendEvents(inTimeline, [sent(1, 4), sent(2, 5)], "at 5");
  await pass(0);
  expect(engine.phase.get()).toBe(SyncPhase.Reconnecting);
  await pass(50);
  // The place "at 5" belongs to the whole batch. As its second event failed, the next stream
  // starts from "at 3" and both events come again.
  expect(sync.stream.requests).toContain(`+timeline:${timelineId}[at 3]`);
  sync.stream.sendEvents(inTimeline, [sent(1, 4), sent(2, 5)], "at 5");
  await pass(0);
  expect(unread()).toBe(5);
});

test("an event that fails on every line is left out, and what is behind it comes", async () => {
  await engine.start();
  // Throws at each change, unlike the one-time failure above, so a new line alone doesn't help.
  world.tables.deletedMessages.listen(() => {
    throw new Error("broken");
  });
  const deleted = { seq: 2n, event: deletion(2) };
  // On the first line the deletion ends the stream. On the second it fails again and is skipped,
  // so message 5 behind it arrives and no third stream is opened.
  for (const _line of [1, 2]) {
    sync.stream.sendEvents(inTimeline, [sent(1, 4), deleted, sent(3, 5)], "at 5");
    await pass(100);
  }
  expect([sync.streams.length, unread()]).toEqual([2, 5]);
});

test("an answer that comes after the stop is nobody's", async () => {
  const starting = engine.start();
  // Called while the first question is still open. Its answer must neither fill the world nor open
  // a stream, even a second later.
  await engine.resetAll();
  await starting;
  await pass(1000);
  expect([world.tables.chats.size, sync.streams.length, engine.phase.get()]).toEqual([
    0,
    0,
    SyncPhase.Idle,
  ]);
});
