/*
 * Checks that what the user changes stays on screen while answers, events and older states cross
 * it. Reactions and drafts run through the same cases; read marks, deletions and poll votes have
 * their own. A real world, intents and zone work over a small service written here, whose requests
 * mostly wait in one list until a case takes or refuses the oldest. Events go straight into the
 * world, and fake timers let a case decide when time passes.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import {
  FormattedTextSchema,
  MessageSchema,
  ReactionSchema,
  ReadStateSchema,
  TimelineSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { type SyncEvent, SyncEventSchema } from "@proto/ulmera/v1/events/events_pb";
import { GetUserStateResponseSchema } from "@proto/ulmera/v1/events/service_pb";
import {
  GetHistoryResponseSchema,
  type SetReactionsRequest,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import type { RpcClients } from "@/wire/rpc-clients";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { MemoryStorage } from "../../cache/storage";
import { createIntents, type Intents } from "../../queue/intents";
import { SendQueue } from "../../queue/send-queue";
import { applyUserState } from "../../sync/state-answers";
import { applySyncEvent } from "../../world/appliers/apply-sync-event";
import { emptyWindow } from "../../world/timeline-window";
import { World } from "../../world/world";
import { createTimelineZone, type TimelineZone } from "./timeline-zone";

const [self, timelineId] = [randomUuid(), randomUuid()];
const id = uuidFromString(timelineId);
/**
 * An answer from the service itself, after which a change is given up. The reload case uses an
 * unavailable line instead, after which the change must be kept.
 */
const refusal = new UlmeraError(
  StatusCode.Unknown,
  "no",
  create(DomainErrorSchema, { detail: { case: "notFound", value: {} } }),
);

let storage: MemoryStorage;
let world: World;
let intents: Intents;
let zone: TimelineZone;
/** The requests that the service hasn't answered yet. */
let asked: { take(): void; refuse(error: unknown): void }[];

/**
 * The request stays pending until its entry is settled, so a case can place events before, between
 * or after the answers.
 */
const ask = () => new Promise<void>((take, refuse) => asked.push({ take, refuse }));
const answerless = () => ask().then(() => ({}));
/**
 * Once taken, answers with the very list that was asked for, as a reaction of the user.
 */
const setReactions = async ({ msgId, emojis }: SetReactionsRequest) => {
  await ask();
  return { reaction: create(ReactionSchema, { msgId, emojis, userId: uuidFromString(self) }) };
};
/**
 * Message 7 comes without any reactions, so loading this page tells the world that the user has
 * none there.
 */
const getHistory = async () =>
  create(GetHistoryResponseSchema, { messages: [create(MessageSchema, { msgId: 7n })] });
const rpc = {
  getHistory,
  setReactions,
  setDraft: answerless,
  clearDraft: answerless,
  markRead: answerless,
  // Answered at once, so votes need no take.
  votePoll: async () => ({}),
};

/** The page as it is after a start; the storage is that of the page before. */
function openPage(): void {
  world = new World();
  world.selfId.set(self);
  world.tables.timelines.setKey(timelineId, create(TimelineSchema, { id, lastMsgId: 8n }));
  world.tables.windows.setKey(timelineId, emptyWindow());
  // The zone and the intents need each other. The zone gets a function that reads the variable
  // when used, so the intents can be made from the finished zone below.
  zone = createTimelineZone({
    world,
    rpc: rpc as unknown as RpcClients["timeline"],
    queue: new SendQueue({ send: () => new Promise(() => {}) }),
    engine: { openTimeline: async () => {} },
    intents: () => intents,
  });
  intents = createIntents(world, storage, zone, new OperationTelemetry());
}
const closePage = () => {
  for (const queue of Object.values(intents)) queue.stop();
};
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/**
 * Answers the oldest request and lets the code waiting for it run on. When none is waiting this
 * does nothing and doesn't fail the case.
 */
const take = async () => {
  asked.shift()?.take();
  await pass();
};
const refuse = async (error: unknown) => {
  asked.shift()?.refuse(error);
  await pass();
};

beforeEach(() => {
  vi.useFakeTimers();
  coreLogger.setLevel(LogLevel.Off);
  // The storage has to exist before openPage, which gives it to the intents. It isn't made there,
  // so a second openPage within a case finds what the first one stored.
  [asked, storage] = [[], new MemoryStorage()];
  openPage();
});
afterEach(() => {
  closePage();
  coreLogger.setLevel(LogLevel.Warn);
  vi.useRealTimers();
});

/**
 * One handle for both kinds of change, so that the cases below needn't know which they test.
 */
type Own = {
  /** The user does it; an empty text takes it back. */
  set(text: string): Promise<unknown>;
  /** An event says that it is so. */
  tell(text: string): SyncEvent;
  /**
   * Empty when there is nothing.
   */
  shown(): string;
};

const event = (kind: MessageInitShape<typeof SyncEventSchema>["kind"]) =>
  create(SyncEventSchema, { kind });
const reaction: Own = {
  set: (text) => zone.setReactions(timelineId, 7, text ? [text] : []),
  tell(text) {
    const emojis = text ? [text] : [];
    const value = create(ReactionSchema, { msgId: 7n, userId: uuidFromString(self), emojis });
    const kind = { case: "reactionsUpdated", value: { reaction: value } } as const;
    return event({ case: "timeline", value: { timelineId: id, kind } });
  },
  shown: () =>
    world.tables.windows.get(timelineId)?.reactions.get(`7:${self}`)?.emojis.join() ?? "",
};
/**
 * An empty text goes by way of clearDraft, and its event is draftCleared, so taking back a draft
 * is tested with its own request.
 */
const draft: Own = {
  set: (text) =>
    text
      ? zone.setDraft(timelineId, create(FormattedTextSchema, { text }))
      : zone.clearDraft(timelineId),
  tell(text) {
    const kind = text
      ? ({ case: "draftUpdated", value: { draft: { timelineId: id, text: { text } } } } as const)
      : ({ case: "draftCleared", value: { timelineId: id } } as const);
    return event({ case: "user", value: { kind } });
  },
  shown: () => world.tables.drafts.get(timelineId)?.text?.text ?? "",
};

describe.each([
  ["a reaction", reaction],
  ["a draft", draft],
])("%s", (_, own) => {
  const tell = (text: string) => applySyncEvent(world, own.tell(text));

  test.each([["B"], [""]])("changed twice stays as it was left ('%s')", async (last) => {
    const seen: string[] = [];
    // Notes a value only when it differs from the one before, so the list shows every flicker and
    // no repetition.
    const look = () => own.shown() !== seen.at(-1) && seen.push(own.shown());
    for (const table of [world.tables.windows, world.tables.drafts]) table.listen(look);
    await own.set("A");
    await own.set(last);
    await take();
    tell("A");
    await take();
    tell("A");
    tell(last);
    await pass(5000);
    // The late events with "A" must not show: with "B" last, the screen goes from A to B and never
    // back.
    expect(seen).toEqual(["A", last]);
  });

  // While "A" is under way the other device's "B" stays hidden. After delivery the events count
  // again, so "C" shows, and then the empty one.
  test("is as another device left it, once all is delivered", async () => {
    await own.set("A");
    tell("B");
    expect(own.shown()).toBe("A");
    await take();
    tell("A");
    tell("C");
    await pass(5000);
    expect(own.shown()).toBe("C");
    tell("");
    expect(own.shown()).toBe("");
  });

  // No event confirms anything here. Neither five seconds without an answer nor five after it may
  // bring "A" back.
  test("changed again stays, however long its way and that of the events is", async () => {
    await own.set("A");
    await take();
    await own.set("B");
    await pass(5000);
    expect(own.shown()).toBe("B");
    await take();
    await pass(5000);
    expect(own.shown()).toBe("B");
  });

  // The second round matters most: the empty event arrives while "B" waits, so the refusal must
  // lead to that and not to the "A" known before.
  test("that is refused gives way to what the service holds", async () => {
    tell("A");
    await own.set("B");
    await refuse(refusal);
    expect(own.shown()).toBe("A");
    await own.set("B");
    tell("");
    await refuse(refusal);
    expect(own.shown()).toBe("");
  });

  test("stays over a reload, and until a line is there", async () => {
    await own.set("A");
    await refuse(new UlmeraError(StatusCode.Unavailable, "connection lost"));
    closePage();
    openPage();
    // Told before the queues are restored, so the stored "A" has to win over something already on
    // screen, and afterwards over "older" too.
    tell("old");
    for (const queue of Object.values(intents)) await queue.restore();
    tell("older");
    expect(own.shown()).toBe("A");
  });

  test("that another tab delivers is shown as that one shows it", async () => {
    await own.set("A");
    const { draftIntents, reactionIntents } = intents;
    for (const queue of [draftIntents, reactionIntents]) {
      await queue.handOver(
        async () => {},
        () => true,
      );
    }
    tell("B");
    await take();
    await pass(5000);
    expect(own.shown()).toBe("B");
  });
});

// The state still says read up to 5 with 3 unread, and it is applied again after the reset while
// the user's requests are unanswered. The reading up to 8 must hold, so message 9 makes the count
// 1 and not 4.
test("a state from before the last changes doesn't undo them", async () => {
  const state = create(GetUserStateResponseSchema, {
    timelines: [{ id, lastMsgId: 8n }],
    myReadStates: [create(ReadStateSchema, { timelineId: id, lastReadMsgId: 5n, unreadCount: 3 })],
  });
  applyUserState(world, state);
  await draft.set("new");
  await reaction.set("A");
  await zone.markRead(timelineId, 8);
  world.reset();
  applyUserState(world, state);
  await zone.loadHistory(timelineId, { direction: "around", anchorMsgId: 7 });
  expect([draft.shown(), reaction.shown()]).toEqual(["new", "A"]);
  const { readStates } = world.tables;
  expect(readStates.get(timelineId)).toMatchObject({ lastReadMsgId: 8n, unreadCount: 0 });
  // Any id other than the user's own will do as sender; the timeline's serves, and the message
  // counts as unread.
  const message = { msgId: 9n, senderUserId: id };
  const kind = { case: "messageSent", value: { message } } as const;
  applySyncEvent(world, event({ case: "timeline", value: { timelineId: id, kind } }));
  expect(readStates.get(timelineId)?.unreadCount).toBe(1);
});

test("messages that come after those read count on when the service refuses the reading", async () => {
  const { readStates } = world.tables;
  const state = create(ReadStateSchema, { timelineId: id, lastReadMsgId: 5n, unreadCount: 3 });
  readStates.setKey(timelineId, state);
  await zone.markRead(timelineId, 8);
  const message = { msgId: 9n, senderUserId: id };
  const kind = { case: "messageSent", value: { message } } as const;
  applySyncEvent(world, event({ case: "timeline", value: { timelineId: id, kind } }));
  await refuse(refusal);
  // Going back to the 3 from before the reading would lose message 9, so the refusal has to give 3
  // + 1 = 4.
  expect(readStates.get(timelineId)).toMatchObject({ lastReadMsgId: 5n, unreadCount: 4 });
});

// No event ever repeats the draft here; after the reset only the state names it, and it must still
// be there once time has passed.
test("a state that says the same as the user is the service's word too", async () => {
  await draft.set("new");
  await take();
  world.reset();
  const myDrafts = [{ timelineId: id, text: { text: "new" } }];
  applyUserState(world, create(GetUserStateResponseSchema, { myDrafts }));
  await pass(5000);
  expect(draft.shown()).toBe("new");
});

test("what went with its message or chat doesn't come back", async () => {
  applySyncEvent(world, reaction.tell("A"));
  await reaction.set("B");
  const kind = { case: "messageDeleted", value: { msgId: 7n } } as const;
  applySyncEvent(world, event({ case: "timeline", value: { timelineId: id, kind } }));
  // The refusal would normally bring back "A", but its message is gone, so nothing may show.
  await refuse(refusal);
  expect(reaction.shown()).toBe("");

  await draft.set("A");
  world.dropTimeline(timelineId);
  expect(draft.shown()).toBe("");
  // The answer arrives after the chat was dropped and must not put the draft back.
  await take();
  await pass(5000);
  expect(draft.shown()).toBe("");
});

test("a vote is the user's own as soon as the service has it", async () => {
  const shown = () => [...(world.tables.windows.get(timelineId)?.myPollVotes.keys() ?? [])];
  await zone.votePoll(timelineId, 6, [1]);
  await zone.votePoll(timelineId, 7, [1, 2]);
  await zone.votePoll(timelineId, 7, [3]);
  // A new vote replaces the earlier one on the same message: options 1 and 2 of message 7 give way
  // to 3, while message 6 keeps its own. An empty vote then removes only what message 7 had.
  expect(shown()).toEqual(["6:1", "7:3"]);
  await zone.votePoll(timelineId, 7, []);
  expect(shown()).toEqual(["6:1"]);
});
