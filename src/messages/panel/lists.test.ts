/*
 * Checks the functions behind the side panel's lists: shared media, pins, scheduled messages,
 * members, threads, and whether a reply may be marked read. `message` and `windowOf` build the
 * input, and `file` fills one map of media files that several tests pass on as their lookup. The
 * read test alone needs a client with stores; the others work on plain arrays and maps.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatParticipantSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { type MediaFile, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import {
  ContentKind,
  type Message,
  MessageSchema,
  PollSchema,
  ScheduledMessageSchema,
  ThreadMetaSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { emptyWindow, type TimelineWindow } from "@/client/world/timeline-window";
import type { ContentTabId } from "@/derived/messages/content-kinds";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { testRow } from "../list/testing";
import { findMembers } from "./members/member-search";
import { pinnedRows, unknownLists } from "./pinned/pinned-rows";
import { scheduledOf, scheduledRows } from "./scheduled/scheduled-rows";
import { gridOf, mediaRows } from "./shared/media-grid";
import { linkIn, sharedItems } from "./shared/shared-items";
import { mayMarkReply } from "./thread/read-thread";
import { mergedThreads } from "./threads/threads";

/**
 * Ids are given as numbers and stored as bigints, so expectations either use `1n` or convert back
 * with `Number`.
 */
const message = (id: number, fields: MessageInitShape<typeof MessageSchema> = {}): Message =>
  create(MessageSchema, { msgId: BigInt(id), ...fields });
/**
 * The same array is both the only slice and the flat list, so code that reads either one sees the
 * same messages.
 */
const windowOf = (messages: Message[]): TimelineWindow => ({
  ...emptyWindow(),
  slices: [{ messages }],
  messages,
});

const files = new Map<string, MediaFile>();
/**
 * Stores the file under its string id but returns the id in the form that messages carry, ready
 * for `fileIds`.
 */
function file(kind: MessageInitShape<typeof MediaFileSchema>) {
  const id = randomUuid();
  files.set(id, create(MediaFileSchema, { ...kind, id: uuidFromString(id) }));
  return uuidFromString(id);
}
const photo = file({ image: { width: 1, height: 1 } });
const voice = file({ audio: { isVoice: true } });
const paper = file({ fileName: "Plan.pdf" });

test.each<[ContentTabId, string, MessageInitShape<typeof MessageSchema>]>([
  ["media", "a photo", { fileIds: [photo] }],
  ["voice", "a voice message beside a document", { fileIds: [paper, voice] }],
  ["files", "a document", { fileIds: [paper] }],
  ["links", "a link", { text: { text: "see https://a.example" }, webPageId: paper }],
])("the tab %s shows %s as it comes, and no other does", (tab, _, fields) => {
  // The window holds the message twice, the second time deleted. A tab that kept the deleted copy
  // would have two items and fail the check for exactly one.
  const window = windowOf([message(1, fields), message(2, { ...fields, isDeleted: true })]);
  const tabs: ContentTabId[] = ["media", "links", "files", "voice", "music", "polls", "checklists"];
  // Passing undefined for what was found before leaves the window as the only source.
  const shownIn = tabs.filter((one) => sharedItems(one, undefined, window, files).length === 1);
  expect(shownIn).toEqual([tab]);
});

test("what was found follows its messages: edited, deleted, and in order", () => {
  const fileIds = [paper];
  const rows = [9, 5, 3, 2].map((id) => message(id, { fileIds }));
  const found = { rows, polls: new Map(), todos: new Map(), cursor: null, loading: false };
  const edited = message(5, { fileIds, text: { text: "new" } });
  const window = windowOf([edited, message(9, { isDeleted: true }), message(10, { fileIds })]);
  // The third one is older than what the client holds of the chat.
  const items = sharedItems("files", found, window, files, (msgId) => msgId === 3n);
  // Of 9, 5, 3 and 2, the window deletes 9 and edits 5, and the predicate rules out 3. Message 2
  // stays although the window doesn't hold it, and 10 comes from the window alone. The result runs
  // from the newest to the oldest.
  expect(items.map(({ message: { msgId, text } }) => [Number(msgId), text?.text])).toEqual([
    [10, undefined],
    [5, "new"],
    [2, undefined],
  ]);
});

test.each([
  ["Look: https://a.example/x?y=1, it's new", "https://a.example/x?y=1"],
  ["www.a.example", "www.a.example"],
  ["a call: https://ulmera.example/call/abc", "https://ulmera.example/call/abc"],
  ["no link", null],
])("the link in '%s'", (text, link) => {
  expect(linkIn(message(1, { text: { text } }))).toBe(link);
});

test("a mail address isn't the link in a message", () => {
  // These addresses lie in entities, not in the text. The mail address comes first, so simply
  // taking the first entity would fail.
  const behind = ["mailto:a@b.example", "https://a.example/x"].map((url) => ({
    kind: { case: "textUrl" as const, value: { url } },
  }));
  expect(linkIn(message(1, { text: { entities: behind } }))).toBe("https://a.example/x");
});

test("pictures stand in rows under their months, and the viewer gets all of them", () => {
  // The cells fill the width but for a few pixels: 3 times 143 is 429 of 432, and 6 times 149 is
  // 894 of 900. Even a width of 100 keeps two columns.
  expect([432, 256, 900, 100].map(gridOf)).toEqual([
    { columns: 3, cell: 143 },
    { columns: 2, cell: 127 },
    { columns: 6, cell: 149 },
    { columns: 2, cell: 49 },
  ]);
  // `Date` counts months from zero, so 6 is July and 5 is June, as the labels below show.
  const at = (month: number) => BigInt(new Date(2026, month, 5).getTime());
  const items = [6, 6, 6, 5].map((month, index) => ({
    message: message(9 - index, { createdAtMs: at(month), fileIds: [photo] }),
  }));
  // Nobody knows yet what it is.
  const unknown = { message: message(7, { fileIds: [uuidFromString(randomUuid())] }) };
  // The unknown file is put between two July pictures. It takes neither a cell nor a place in the
  // viewer, so the indexes still run from 0 to 3. With two columns the three July pictures need
  // two rows, and June starts a new one.
  const { rows, viewerFiles } = mediaRows(items.toSpliced(1, 0, unknown), files, 2);
  const shown = rows.map((row) =>
    "label" in row ? row.label : row.cells.map(({ index }) => index).join(),
  );
  expect(shown).toEqual(["July 2026", "0,1", "2", "June 2026", "3"]);
  expect(viewerFiles).toHaveLength(4);
});

test("a pinned message is gone as soon as the chat's list says so", () => {
  const pins = [1, 2, 3].map((id) => message(id, { isPinned: true }));
  // Pin 1 isn't listed, so its row is made from the pin. Pin 2 is listed and still pinned, so the
  // listed row itself is used. Pin 3 is listed without the flag and drops out.
  const listed = [testRow(2, { message: { isPinned: true } }), testRow(3)];
  const known = { users: new Map(), selfId: null };
  const rows = pinnedRows(pins, listed, known);
  expect(rows.map(({ key }) => key)).toEqual(["m:1", "m:2"]);
  expect(rows[1]).toBe(listed[0]);
  // Given its earlier result, the function must return the very same object for an unchanged row,
  // hence `toBe` and not `toEqual`.
  expect(pinnedRows(pins, listed, known, rows)[0]).toBe(rows[0]);
});

test("a pinned poll far back in the chat is asked for, and shown as soon as it is there", () => {
  const pins = [message(1, { isPinned: true, contentKind: ContentKind.POLL })];
  const known = { users: new Map(), selfId: null };
  // Without a window the poll's content is missing, so its id is reported. Once `polls` holds it
  // under the id as a string, the row carries it and nothing is left to ask for.
  expect(unknownLists(pinnedRows(pins, [], known))).toEqual([1n]);
  const poll = create(PollSchema, { msgId: 1n });
  const window = { ...emptyWindow(), polls: new Map([["1", poll]]) };
  const rows = pinnedRows(pins, [], { ...known, window });
  expect(rows[0]?.poll).toBe(poll);
  expect(unknownLists(rows)).toEqual([]);
});

test("scheduled messages stand by their time, numbered, and only those of the chat", () => {
  const [here, there] = [randomUuid(), randomUuid()];
  const at = (hour: number, timelineId = here) =>
    create(ScheduledMessageSchema, {
      id: uuidFromString(randomUuid()),
      timelineId: uuidFromString(timelineId),
      sendAtMs: BigInt(hour),
    });
  // The one at 8 belongs to the other timeline. The rest are sorted to 9, 10 and 11 and numbered
  // from 1. With `nowMs` at 9 the first already counts as failed, so a time equal to now is
  // overdue.
  const scheduled = scheduledOf([at(10), at(9), at(8, there), at(11)], here);
  const rows = scheduledRows(scheduled, [], { selfId: null, users: new Map(), nowMs: 9 });
  expect(
    rows.map(({ msgId, message: { createdAtMs }, sendState }) => [msgId, createdAtMs, sendState]),
  ).toEqual([
    [1n, 9n, "failed"],
    [2n, 10n, undefined],
    [3n, 11n, undefined],
  ]);
});

test("a reply counts as read only when nothing unseen lies below it", () => {
  const { stores, world, selfId } = new TestClient();
  const own = { senderUserId: uuidFromString(selfId) };
  // Each call replaces the window under the same key and asks about message 4, so the cases don't
  // build on each other.
  const show = (...messages: Message[]) => {
    world.tables.windows.setKey("t", windowOf(messages));
    return mayMarkReply(stores, "t", 4n);
  };
  const reply = (id: number) => message(id, { threadRootMsgId: 1n });
  // Before reply 4 there are only the user's own messages and a reply of the same thread. In the
  // next case message 3 is neither, and that is enough to refuse.
  expect(show(message(1, own), reply(2), message(3, own), reply(4))).toBe(true);
  expect(show(message(1, own), reply(2), message(3), reply(4))).toBe(false);
  // What isn't loaded may be anything.
  expect(show(message(3, own), reply(4))).toBe(false);
});

test("members are found by each of their names", () => {
  const users = new Map(
    [
      makeUser({ displayName: "Anna Lind", handle: "al" }),
      makeUser({ displayName: "Boris", handle: "Bear" }),
    ].map((user) => [idOf(user), user]),
  );
  // The nickname belongs to the participant, not to the user, so the query "chief" can match
  // through that source alone.
  const [anna, boris] = [...users.values()].map(({ id: userId }, index) =>
    create(ChatParticipantSchema, { userId, nickname: index === 0 ? "Chief" : undefined }),
  );
  const members = [anna, boris].flatMap((member) => member ?? []);
  const find = (query: string) => findMembers(members, users, query);
  expect([find("lind"), find("chief"), find("bear"), find(""), find("x")]).toEqual([
    [anna],
    [anna],
    [boris],
    members,
    [],
  ]);
});

test("threads are as lively as the client knows, also those that it alone knows", () => {
  const meta = (root: number, replyCount: number, last: number) =>
    create(ThreadMetaSchema, {
      rootMsgId: BigInt(root),
      replyCount,
      lastReplyAtMs: BigInt(last),
    });
  const threadMetas = new Map([
    ["1", meta(1, 3, 30)],
    ["2", meta(2, 0, 0)],
    ["3", meta(3, 1, 20)],
  ]);
  // For thread 1 the client's own figures are ahead, 3 replies against 2; for thread 2 the list's
  // are, 5 against none. Thread 3 is in the client's map only. By last reply they stand at 30, 25
  // and 20, the latest first.
  const threads = mergedThreads([meta(2, 5, 25), meta(1, 2, 10)], { threadMetas });
  expect(threads.map(({ rootMsgId, replyCount }) => [rootMsgId, replyCount])).toEqual([
    [1n, 3],
    [2n, 5],
    [3n, 1],
  ]);
});
