/*
 * Checks which messages a timeline or thread lists, in which order, and which rows keep their
 * identity when something changes. Each test fills real tables and a real outbox through `scene`,
 * builds a list over them with `createTimelineRows` and reads it again after each change. Most of
 * the cases concern queued messages, called ghosts here, and how they give way to the delivered
 * ones.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  MessageSchema,
  PollSchema,
  type Reaction,
  ReactionSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { SendMessageRequestSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { expect, test, vi } from "vitest";
import type { PendingMessage } from "@/client/queue/pending-message";
import { PendingMessages } from "@/client/queue/pending-messages";
import {
  emptyWindow,
  refreshWindowView,
  type TimelineWindow,
} from "@/client/world/timeline-window";
import { World } from "@/client/world/world";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { PendingState } from "@/wire/phases";
import { createTimelineRows } from "./timeline-rows";

const timelineId = randomUuid();
const [me, kira, lev] = [randomUuid(), randomUuid(), randomUuid()];

type MessageFields = Omit<MessageInitShape<typeof MessageSchema>, "$typeName">;

/**
 * Gives a test its own tables and outbox, with a signed-in user and two others already known.
 * Nothing is shared between scenes but the ids at the top.
 */
function scene() {
  const { tables, selfId } = new World();
  selfId.set(me);
  for (const id of [me, kira, lev]) {
    tables.users.setKey(id, create(UserSchema, { id: uuidFromString(id) }));
  }
  const outbox = new PendingMessages();
  const stores = {
    ...tables,
    selfId,
    pendingMessages: outbox.rows,
    pendingIdsByTimeline: outbox.idsByTimeline,
  };
  // Fields are laid over the present window, so a change of reactions leaves the messages alone.
  // `lastMsgId` is the newest message of the timeline: if it is 2 and only message 1 is loaded,
  // the list doesn't reach its end and shows no ghosts.
  const change = (fields: Partial<TimelineWindow>, lastMsgId = 0n) => {
    const window = { ...(tables.windows.get(timelineId) ?? emptyWindow()), ...fields };
    tables.windows.setKey(timelineId, refreshWindowView(window, lastMsgId));
  };
  // `show` replaces all slices at once and makes the last one the part on screen. Messages come
  // from `kira` unless their fields name somebody else, so they aren't the user's own.
  return {
    stores,
    change,
    /** One slice for each list, its messages counted from `first`. */
    show: (slices: { first: number; messages: MessageFields[] }[], lastMsgId = 0n) =>
      change(
        {
          slices: slices.map(({ first, messages }) => ({
            messages: messages.map((fields, index) =>
              create(MessageSchema, {
                msgId: BigInt(first + index),
                senderUserId: uuidFromString(kira),
                ...fields,
              }),
            ),
          })),
          active: slices.length - 1,
        },
        lastMsgId,
      ),
    // A `request` among the fields replaces the whole default request, and `threadRootMsgId` has
    // no effect then. The random id comes back so that a test can recognise the ghost.
    queue: (fields: Partial<PendingMessage> = {}, threadRootMsgId?: bigint) => {
      const randomId = randomUuid();
      outbox.add({
        trace: {},
        randomId,
        timelineId,
        state: PendingState.Pending,
        error: null,
        queuedAtMs: 1,
        request: create(SendMessageRequestSchema, { threadRootMsgId }),
        ...fields,
      });
      return randomId;
    },
  };
}

/**
 * The key just keeps the entries of a map apart; the counting reads the values alone.
 */
const reaction = (msgId: bigint, userId: string, emojis: string[], atMs: number) =>
  [
    `${msgId}:${userId}`,
    create(ReactionSchema, {
      msgId,
      userId: uuidFromString(userId),
      emojis,
      updatedAtMs: BigInt(atMs),
    }),
  ] as const satisfies readonly [string, Reaction];

test("rows belong to the shown part or to the thread, and find what they answer in any part", () => {
  const { stores, show } = scene();
  // The loaded ids are 1, 2 and 8, 9, 10, with the second group on screen. Messages 2 and 9 belong
  // to the thread of message 1.
  show([
    { first: 1, messages: [{}, { threadRootMsgId: 1n }] },
    { first: 8, messages: [{ reply: { toMsgId: 2n } }, { threadRootMsgId: 1n }, {}] },
  ]);
  const ids = (threadRootMsgId?: bigint) =>
    createTimelineRows(stores, timelineId, threadRootMsgId)
      .get()
      .map(({ msgId }) => Number(msgId));
  expect(ids()).toEqual([8, 10]);
  // A thread takes its root and its replies from both slices, while the timeline above has neither
  // message 9, a reply, nor message 1, which is off screen.
  expect(ids(1n)).toEqual([1, 2, 9]);
  const [first] = createTimelineRows(stores, timelineId).get();
  // Message 2 is neither on screen nor in the main list, yet message 8 finds it.
  expect(first?.replyOriginal?.msgId).toBe(2n);
});

test("only the rows that something happens to become new objects", () => {
  const { stores, show, change } = scene();
  show([{ first: 1, messages: [{}, { senderUserId: uuidFromString(lev) }, {}] }], 3n);
  const rows = createTimelineRows(stores, timelineId);
  let before = rows.get();
  // Returns the keys of rows that are new objects since the last call. `includes` compares by
  // identity, so a row rebuilt with equal content would be reported too.
  const changedBy = (action: () => void) => {
    action();
    const now = rows.get();
    const changed = now.filter((row) => !before.includes(row)).map(({ key }) => key);
    before = now;
    return changed;
  };
  expect(
    changedBy(() => stores.users.setKey(lev, create(UserSchema, { displayName: "Lev" }))),
  ).toEqual(["m:2"]);
  // A person who wrote none of the messages changes no row.
  expect(changedBy(() => stores.users.setKey(randomUuid(), create(UserSchema)))).toEqual([]);
  expect(changedBy(() => change({ polls: new Map([["3", create(PollSchema)]]) }, 3n))).toEqual([
    "m:3",
  ]);
  // The whole map is replaced, so reactions that should stay have to be given again.
  const thumbs = (...reactions: (readonly [string, Reaction])[]) =>
    changedBy(() => change({ reactions: new Map(reactions) }, 3n));
  expect(thumbs(reaction(1n, lev, ["👍"], 1))).toEqual(["m:1"]);
  // The reaction to message 1 is a new object here, but its summary comes out equal and the old
  // one is kept. So only message 2 changes.
  expect(thumbs(reaction(1n, lev, ["👍"], 1), reaction(2n, lev, ["👍"], 2))).toEqual(["m:2"]);
});

test("reactions are counted by emoji, in the order in which each was first met", () => {
  const { stores, show, change } = scene();
  show([{ first: 1, messages: [{}] }], 1n);
  const others = [randomUuid(), randomUuid()] as const;
  // 🔥 is met first, as it leads the first reaction. Four people chose 👍 at 10, 40, 20 and 30: all
  // four count, but the one of 10 falls out of the three latest.
  change({
    reactions: new Map([
      reaction(1n, others[0], ["🔥", "👍"], 10),
      reaction(1n, kira, ["👍"], 40),
      reaction(1n, me, ["👍"], 20),
      reaction(1n, others[1], ["👍"], 30),
    ]),
  });
  const [row] = createTimelineRows(stores, timelineId).get();
  expect(row?.reactions).toEqual([
    { emoji: "🔥", count: 1, isMine: false, recentUserIds: [others[0]] },
    { emoji: "👍", count: 4, isMine: true, recentUserIds: [kira, others[1], me] },
  ]);
});

test("what is on its way stands at the end until it arrives, and in its thread only", () => {
  const { stores, show, queue } = scene();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const rows = createTimelineRows(stores, timelineId);
  // Leaves just the rows that are on their way, each with its state.
  const ghosts = () =>
    rows
      .get()
      .flatMap(({ pendingRandomId, sendState }) =>
        pendingRandomId ? [[pendingRandomId, sendState]] : [],
      );
  const fileId = randomUuid();
  // Queued out of order, at 9, 5 and 7, so that the expected order can come only from sorting by
  // time.
  const late = queue({ queuedAtMs: 9, state: PendingState.Rejected });
  const early = queue({ queuedAtMs: 5 });
  const attachment = { name: "", mime: "", size: 1, kind: "file", progress: 1 } as const;
  const withFile = queue({ queuedAtMs: 7, attachments: [{ ...attachment, fileId }] });
  const answer = queue({ queuedAtMs: 6 }, 1n);
  // A scheduled message is in no expected list below, since it isn't due to appear yet.
  queue({ scheduleAtMs: 99 });

  // The newest message is 2 but only 1 is loaded. Ghosts at the end would hide that gap, so there
  // are none.
  show([{ first: 1, messages: [{}] }], 2n);
  expect(ghosts()).toEqual([]);
  show([{ first: 1, messages: [{}, {}] }], 2n);
  expect(ghosts()).toEqual([
    [early, "pending"],
    [withFile, "pending"],
    [late, "failed"],
  ]);
  // The answer queued at 6 is missing from the timeline's ghosts above and stands last in its
  // thread.
  expect(createTimelineRows(stores, timelineId, 1n).get().at(-1)?.pendingRandomId).toBe(answer);
  // Message 2 now has the random id of `early`, which settles that ghost by name.
  show([{ first: 1, messages: [{}, { randomId: uuidFromString(early) }] }], 2n);
  expect(ghosts()).toEqual([
    [withFile, "pending"],
    [late, "failed"],
  ]);
  // This message has no random id, only the file, and that is enough to settle `withFile`. As
  // `show` replaced the slices, nothing loaded names `early` any more and it is back.
  show([{ first: 1, messages: [{}, { fileIds: [uuidFromString(fileId)] }] }], 2n);
  expect(ghosts()).toEqual([
    [early, "pending"],
    [late, "failed"],
  ]);
  // Settling by file is logged; settling by random id isn't.
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test("an answer on its way shows what it answers, and follows it", () => {
  const { stores, show, queue } = scene();
  queue({ request: create(SendMessageRequestSchema, { replyToMsgId: 1n }) });
  const rows = createTimelineRows(stores, timelineId);
  show([{ first: 1, messages: [{ text: { text: "At six?" } }, {}] }], 2n);
  expect(rows.get().at(-1)?.replyOriginal?.text?.text).toBe("At six?");
  // Message 1 becomes another object while the queue entry stays the same. The ghost must still
  // follow, so what it answers can't be remembered with the rest of its row.
  show([{ first: 1, messages: [{ isDeleted: true }, {}] }], 2n);
  expect(rows.get().at(-1)?.replyOriginal?.isDeleted).toBe(true);
});

test("a poll and a list on their way look as they will", () => {
  const { stores, show, queue } = scene();
  const [text, other] = [{ text: "Where?" }, { text: "To the lake" }];
  queue({
    request: create(SendMessageRequestSchema, { poll: { question: text, options: [other] } }),
  });
  // Both are queued at the same time. Sorting is stable, so the poll stays before the checklist.
  queue({ request: create(SendMessageRequestSchema, { todo: { title: text, items: [other] } }) });
  show([{ first: 1, messages: [{}] }], 1n);
  // The first row is the delivered message. A partial match is enough, as options and items also
  // get ids that the request didn't have.
  expect(createTimelineRows(stores, timelineId).get().slice(1)).toMatchObject([
    { poll: { question: text, options: [{ text: other }] } },
    { todo: { title: text, items: [{ title: other }] } },
  ]);
});

test("the rest of an album follows what has arrived of it", () => {
  const { stores, show, queue } = scene();
  const groupedId = uuidFromString(randomUuid());
  const refused = queue({ queuedAtMs: 1, state: PendingState.Rejected });
  // The photo has no attachments here, so no file can settle it; just the album ties it to message
  // 2 below.
  const photo = queue({ queuedAtMs: 2, request: create(SendMessageRequestSchema, { groupedId }) });
  const rows = createTimelineRows(stores, timelineId);
  const ghosts = () => rows.get().flatMap(({ pendingRandomId }) => pendingRandomId ?? []);
  show([{ first: 1, messages: [{}] }], 1n);
  // Nothing of the album has arrived, so time decides: 1 before 2.
  expect(ghosts()).toEqual([refused, photo]);
  show([{ first: 1, messages: [{}, { groupedId }] }], 2n);
  // Message 2 begins the album, and the photo moves up next to it, ahead of the older refused
  // message.
  expect(ghosts()).toEqual([photo, refused]);
});
