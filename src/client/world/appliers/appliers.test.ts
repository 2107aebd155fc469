/*
 * Feeds sync events through applySyncEvent into a fresh world and checks what its tables hold
 * afterwards. The small builders wrap a kind of event in the user, chat or timeline stream, and
 * apply writes the events one after another, so their order in a call is the order of arrival.
 * Many cases send events late, twice or for things the world doesn't know, since streams may
 * repeat themselves after a start.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationStateSchema } from "@proto/ulmera/v1/domain/notification_pb";
import {
  type MessageSchema,
  ReadStateSchema,
  TimelineSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { TypingKind } from "@proto/ulmera/v1/events/ephemeral_pb";
import { type SyncEvent, SyncEventSchema } from "@proto/ulmera/v1/events/events_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { messageKey } from "../message-key";
import { emptyWindow, windowMessages } from "../timeline-window";
import { World } from "../world";
import { applySyncEvent } from "./apply-sync-event";

const [self, other, chatId, timelineId] = Array.from({ length: 4 }, randomUuid) as [
  string,
  string,
  string,
  string,
];
const [selfUuid, otherUuid] = [self, other].map(uuidFromString);

let world: World;
// The window and the timeline have to be there first: a message changes a window or a timeline's
// last id only where one exists, and doesn't begin either.
beforeEach(() => {
  world = new World();
  world.selfId.set(self);
  world.tables.windows.setKey(timelineId, emptyWindow());
  world.tables.timelines.setKey(timelineId, create(TimelineSchema));
});

/**
 * Takes the kinds from the schema's own init shape, so a case that a stream doesn't have fails to
 * compile.
 */
type KindOf<Group extends "user" | "chat" | "timeline"> = NonNullable<
  (MessageInitShape<typeof SyncEventSchema>["kind"] & { case: Group })["value"]["kind"]
>;
const user = (kind: KindOf<"user">): SyncEvent =>
  create(SyncEventSchema, { kind: { case: "user", value: { kind } } });
const inChat = (kind: KindOf<"chat">): SyncEvent =>
  create(SyncEventSchema, {
    kind: { case: "chat", value: { chatId: uuidFromString(chatId), kind } },
  });
const inTimeline = (kind: KindOf<"timeline">): SyncEvent =>
  create(SyncEventSchema, {
    kind: { case: "timeline", value: { timelineId: uuidFromString(timelineId), kind } },
  });
/**
 * The sender is somebody else unless fields say otherwise, because a message of one's own is never
 * counted as unread.
 */
const sent = (msgId: number, fields: MessageInitShape<typeof MessageSchema> = {}) =>
  inTimeline({
    case: "messageSent",
    value: { message: { msgId: BigInt(msgId), senderUserId: otherUuid, ...fields } },
  });
const apply = (...events: SyncEvent[]) => {
  for (const event of events) applySyncEvent(world, event);
};
const unread = () => world.tables.readStates.get(timelineId)?.unreadCount;

test("a message of somebody else is unread, once, unless it is counted or read already", () => {
  world.countedUpTo.set(timelineId, 2n);
  // Messages 1 and 2 are within the service's count and 4 is the user's own, which leaves 3 and 5.
  apply(sent(1), sent(2), sent(3), sent(4, { senderUserId: selfUuid }), sent(5));
  expect(unread()).toBe(2);
  const readState = create(ReadStateSchema, {
    timelineId: uuidFromString(timelineId),
    lastReadMsgId: 7n,
  });
  // This state has read up to 7 and counts nothing unread, so 6 and 7 add nothing and 8 makes it
  // 1.
  apply(user({ case: "readStateUpdated", value: { readState } }), sent(6), sent(7), sent(8));
  expect(unread()).toBe(1);
  // A state that has read only up to 3 is behind the known one, and its count of 9 must not
  // replace the 1.
  const older = { ...readState, lastReadMsgId: 3n, unreadCount: 9 };
  apply(user({ case: "readStateUpdated", value: { readState: older } }));
  expect(unread()).toBe(1);
});

test("who has written doesn't type any more, others still do", () => {
  const { typing } = world.tables;
  const typist = (userId: string) => ({ userId, kind: TypingKind.TEXT, expiresAtMs: 6000 });
  // The chat's id serves here as the id of a second typist.
  typing.setKey(timelineId, [typist(other), typist(chatId)]);
  apply(sent(1));
  expect(typing.get(timelineId)).toEqual([typist(chatId)]);
  apply(sent(2, { senderUserId: uuidFromString(chatId) }));
  // When the last typist is gone the whole row goes, not just its content: an empty list would
  // still be a key.
  expect(typing.has(timelineId)).toBe(false);
});

test("a deleted message leaves its place and takes along only what was its own", () => {
  apply(...Array.from({ length: 11 }, (_, index) => sent(index + 1)));
  // Ids 1 and 11 begin with the same digit. Rows are found by key, so a match on "1" without the
  // colon would take the reactions to 11 along with those to 1.
  for (const msgId of [1n, 11n]) {
    const reaction = { msgId, userId: otherUuid, emojis: ["👍"] };
    apply(
      inTimeline({ case: "reactionsUpdated", value: { reaction } }),
      inTimeline({ case: "pollUpdated", value: { poll: { msgId } } }),
    );
  }
  apply(inTimeline({ case: "messageDeleted", value: { msgId: 1n } }));
  const window = world.tables.windows.get(timelineId) ?? emptyWindow();
  expect([...window.reactions.keys(), ...window.polls.keys()]).toEqual([`11:${other}`, "11"]);
  expect(windowMessages(window).filter(({ isDeleted }) => isDeleted)).toMatchObject([
    { msgId: 1n },
  ]);
  // The tombstone keeps id 1 filled, so 1 to 11 still go on without a hole, in one slice.
  expect(window.slices).toHaveLength(1);

  // Deleting 10 leaves 11 as the last message. Deleting 11 then looks back through the slice,
  // passes the tombstone of 10 and stops at 9.
  for (const msgId of [10n, 11n]) apply(inTimeline({ case: "messageDeleted", value: { msgId } }));
  expect(world.tables.lastMessages.get(timelineId)).toMatchObject({ msgId: 9n, isDeleted: false });

  // Without a window nobody knows what stood before, until the service says it.
  const last = () => world.tables.lastMessages.get(timelineId);
  world.tables.windows.delKey(timelineId);
  apply(inTimeline({ case: "messageDeleted", value: { msgId: 9n } }));
  expect(last()).toMatchObject({ msgId: 9n, isDeleted: true });
  // Message 8 may take the place of the deleted 9 although its id is lower. After that the last
  // message is alive again, so the still older 7 can't replace it.
  for (const msgId of [8n, 7n]) {
    apply(inTimeline({ case: "messageEdited", value: { message: { msgId } } }));
  }
  expect(last()).toMatchObject({ msgId: 8n, isDeleted: false });

  // Lists may show what no window holds.
  apply(inTimeline({ case: "messageDeleted", value: { msgId: 5n } }));
  expect(world.tables.deletedMessages.has(messageKey(timelineId, 5n))).toBe(true);
});

test("a message above a gap is reported and doesn't move the reader", () => {
  // The spy keeps the expected warning out of the test's output and records its arguments.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  apply(sent(1), sent(2), sent(5));
  expect(warn.mock.calls).toEqual([
    [
      "[ulmera:core] live gap: new slice above window tail",
      { data: [{ timelineId, msgId: "5", tailMax: "2" }] },
    ],
  ]);
  warn.mockRestore();
  const window = world.tables.windows.get(timelineId);
  // Messages 1 and 2 stay the active slice and 5 gets one of its own. The reader is not at the
  // tail, for 3 and 4 are still to be loaded.
  expect(window).toMatchObject({ active: 0, atTail: false, slices: { length: 2 } });
});

test("one message wakes its own keys, and reactions leave the lists of messages alone", () => {
  const [own, others] = [vi.fn(), vi.fn()];
  const { windows, lastMessages, timelineRevisions, pinRevisions } = world.tables;
  for (const table of [windows, lastMessages]) {
    table.listenKey(timelineId, own);
    table.listenKey(chatId, others);
  }
  apply(sent(1));
  // Two calls are one for each table: a message writes its window once and the last message once.
  // A second write would wake every listener of that key for nothing.
  expect([own, others].map((listener) => listener.mock.calls.length)).toEqual([2, 0]);

  const revision = timelineRevisions.get(timelineId);
  const reaction = { msgId: 1n, userId: otherUuid, emojis: ["👍"] };
  apply(inTimeline({ case: "reactionsUpdated", value: { reaction } }));
  expect(timelineRevisions.get(timelineId)).toBe(revision);
  // With the window gone, a changed pin must still raise the timeline's revision, or lists that
  // don't read from a window would miss it.
  windows.delKey(timelineId);
  apply(inTimeline({ case: "pinChanged", value: { msgId: 1n, pinned: true } }));
  expect(timelineRevisions.get(timelineId)).toBeGreaterThan(revision as number);
  expect(pinRevisions.has(timelineId)).toBe(true);
});

test("members are counted once, in a forum and its topics alike", () => {
  const { chats, participantsCount } = world.tables;
  const id = uuidFromString(chatId);
  const [known, unknown] = [randomUuid(), randomUuid()];
  chats.setKey(chatId, create(ChatSchema, { id }));
  // Both topics belong to the forum, but only one gets a count below; the other shows that an
  // unknown count stays unknown.
  for (const topicId of [known, unknown]) {
    chats.setKey(topicId, create(ChatSchema, { id: uuidFromString(topicId), parentChatId: id }));
  }
  const joined = inChat({
    case: "participantJoined",
    value: { participant: { userId: otherUuid } },
  });
  const left = inChat({ case: "participantLeft", value: { userId: otherUuid } });
  for (const chat of [chatId, known]) participantsCount.setKey(chat, 5);
  // Starting from 5, the events lead to 6, 7 and 6 again. Each one is applied twice with the same
  // number, and the second time is skipped because the count already holds that number. Number 0
  // counts too, since a chat without a mark is taken to stand at −1.
  for (const [seq, event] of [joined, joined, left].entries()) {
    for (const _ of ["new", "again after a start"]) {
      applySyncEvent(world, event, {}, BigInt(seq));
    }
  }
  expect([chatId, known, unknown].map((chat) => participantsCount.get(chat))).toEqual([
    6,
    6,
    undefined,
  ]);
});

test("an event changes what is known of a chat, and begins nothing that would look like it", () => {
  const { participantsCount, participants, chatRoles, othersRead } = world.tables;
  apply(
    inChat({ case: "participantJoined", value: { participant: { userId: otherUuid } } }),
    inChat({ case: "roleUpserted", value: { role: { name: "Guide" } } }),
    inTimeline({ case: "readBoundaryMoved", value: { userId: otherUuid, lastReadMsgId: 1n } }),
  );
  // A list with one member, or a count of 1, would pass for the whole state, so the tables have to
  // stay empty until that state arrives.
  for (const table of [participantsCount, participants, chatRoles, othersRead]) {
    expect(table.size).toBe(0);
  }
});

test("who loses a chat is told while the chat is still known", () => {
  const chat = create(ChatSchema, { id: uuidFromString(chatId), kind: ChatKind.GROUP });
  const granted = user({ case: "membershipGranted", value: { chat } });
  const revoked = user({ case: "membershipRevoked", value: { chatId: chat.id } });
  const lost: (string | undefined)[] = [];
  const hooks = {
    onMembershipGranted: vi.fn(),
    // Looks the chat up during the call: if it were dropped before the hook, undefined would be
    // noted here and the check below would fail.
    onChatLost: (id: string) => lost.push(world.tables.chats.get(id)?.$typeName),
  };
  // The chat is granted twice so that both ways of losing it are tried: the revoked membership and
  // the deleted chat.
  for (const event of [granted, revoked, granted, inChat({ case: "deleted", value: {} })]) {
    applySyncEvent(world, event, hooks);
  }
  expect(hooks.onMembershipGranted.mock.calls).toEqual([[chatId], [chatId]]);
  expect(lost).toEqual([chat.$typeName, chat.$typeName]);
  expect(world.tables.chats.size).toBe(0);
});

test("the bell counts what is new, and what was seen no more", () => {
  // Sorted, the ids stand for an order in time, and what was seen is told by comparing ids with
  // the last seen one.
  const [seen, next, newest] = Array.from({ length: 3 }, randomUuid).sort().map(uuidFromString);
  world.notificationState.set(create(NotificationStateSchema, { lastSeenId: next }));
  const arrives = (id: typeof seen) =>
    user({ case: "notificationUpserted", value: { notification: { id } } });
  // The first is older than the last seen id and the third repeats the second, so just one is new.
  apply(arrives(seen), arrives(newest), arrives(newest));
  expect(world.notificationState.get()?.unseenCount).toBe(1);
  // Read and seen are separate: this marks the rows as read, while the bell's count is still 1 at
  // the next check.
  apply(user({ case: "notificationsRead", value: { all: true } }));
  expect([...world.tables.notifications.values()].every(({ isRead }) => isRead)).toBe(true);
  // Told late, or once more after a start, it says nothing of what came since.
  apply(user({ case: "notificationsSeen", value: { lastSeenId: next } }));
  expect(world.notificationState.get()?.unseenCount).toBe(1);
  // The answer to whoever looked may come after the news of others who saw more.
  for (const lastSeenId of [newest, next]) {
    // The second round tells of an older id after a newer one. Going back to it would make the
    // newest notification unseen again.
    apply(user({ case: "notificationsSeen", value: { lastSeenId } }));
    expect(world.notificationState.get()?.unseenCount).toBe(0);
  }
});
