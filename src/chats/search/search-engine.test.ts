import { create } from "@bufbuild/protobuf";
import { ContentKind, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { dmRelations } from "@/derived/people/dm-relations";
import { uuidToString } from "@/schema/ids";
import {
  closeSearch,
  setLeftContent,
  setSearchQuery,
  startScopedSearch,
} from "@/shell/navigation/navigation-state";
import { openChatPeek } from "@/shell/navigation/peeks";
import { openHub } from "@/shell/navigation/select-chat";
import { idOf, makeChat, makeUser, TestClient } from "@/shell/testing/test-client";
import { searchResults, startSearchEngine } from "./search-engine";

let client: TestClient;
let stop: () => void;

/** Calls that were made, each with what answers it. */
type Answer = (answer: object | Error) => void;
const calls: Record<"messages" | "chats" | "users", { asked: unknown[]; answer: Answer }[]> = {
  messages: [],
  chats: [],
  users: [],
};
const held =
  (kind: keyof typeof calls) =>
  (...asked: unknown[]) =>
    new Promise<object>((resolve, reject) => {
      const answer: Answer = (value) =>
        value instanceof Error ? reject(value) : resolve({ polls: [], todos: [], ...value });
      calls[kind].push({ asked, answer });
    });

beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  client.timeline.search.mockImplementation(held("messages"));
  client.chats.search.mockImplementation(held("chats"));
  client.users.search.mockImplementation(held("users"));
  for (const list of Object.values(calls)) list.length = 0;
  openHub();
  stop = startSearchEngine(client.asClient());
  setLeftContent("search");
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

async function type(query: string, pauseMs = 250) {
  setSearchQuery(query);
  await vi.advanceTimersByTimeAsync(pauseMs);
}
async function answer(kind: keyof typeof calls, value: object | Error) {
  calls[kind].at(-1)?.answer(value);
  await vi.advanceTimersByTimeAsync(0);
}
const asked = () =>
  Object.values(calls).map((list) => list.map((call) => call.asked[0] as string).join());
const message = (msgId: bigint) => create(MessageSchema, { msgId });

test("a word is asked for once, when the user pauses, and one letter finds no messages", async () => {
  await type("l");
  expect(asked()).toEqual(["", "l", "l"]);
  await type("la", 249);
  await type("lan");
  await type(" lan ");
  expect(asked()).toEqual(["lan", "l,lan", "l,lan"]);
});

test("old finds stay until new ones come, and only the last question is answered", async () => {
  await type("la");
  await answer("messages", { messages: [message(1n)] });
  await answer("chats", { hits: [{ chat: makeChat() }] });
  expect(searchResults.get()).toMatchObject({ isLoading: false, isGlobalLoading: true });
  await answer("users", { hits: [{ user: makeUser() }, {}] });
  expect(searchResults.get()).toMatchObject({ isGlobalLoading: false });

  setSearchQuery("lan");
  const { messages, titles, users, chats, ...flags } = searchResults.get();
  expect([messages.length, titles.size, users.length, chats.length]).toEqual([1, 0, 1, 1]);
  expect(flags).toEqual({ isLoading: true, isGlobalLoading: true });
  await vi.advanceTimersByTimeAsync(250);
  const late = calls.messages.at(-1);
  await type("lant");
  late?.answer({ messages: [] });
  await answer("users", new Error("line lost"));
  expect(searchResults.get()).toMatchObject({ messages, users, isLoading: true });
  await answer("messages", { messages: [message(2n), message(3n)] });
  expect(searchResults.get().messages).toHaveLength(2);

  closeSearch();
  expect(searchResults.get()).toEqual({
    messages: [],
    titles: new Map(),
    users: [],
    chats: [],
    isLoading: false,
    isGlobalLoading: false,
  });
});

test("found polls are named by what they ask, also when two chats have one number for theirs", async () => {
  const poll = (text: string) => ({ msgId: 4n, question: { text } });
  const messages = [4n, 5n, 4n].map((msgId) =>
    create(MessageSchema, { msgId, contentKind: msgId === 4n ? ContentKind.POLL : undefined }),
  );
  await type("when");
  await answer("messages", { messages, polls: [poll("When?"), poll("And when?")] });
  const { titles } = searchResults.get();
  expect(messages.map((found) => titles.get(found)?.pollQuestion)).toEqual([
    "When?",
    undefined,
    "And when?",
  ]);
});

test("in one chat only messages are looked for, also while the chat is only looked at", async () => {
  const chat = makeChat();
  openChatPeek(chat);
  startScopedSearch(idOf(chat));
  await type("l");
  expect(asked()).toEqual(["", "", ""]);
  await type("la");
  expect(asked()).toEqual(["la", "", ""]);
  expect(calls.messages[0]?.asked[1]).toBe(uuidToString(chat.timelineId));
});

test("nothing that was asked for one user is known to the next", async () => {
  const boris = makeUser();
  await type("bo");
  stop();
  const relation = create(UserRelationSchema, { canDm: true });
  await answer("users", { hits: [{ user: boris, relation }] });
  expect([searchResults.get().users.length, dmRelations.size]).toEqual([0, 0]);
});
