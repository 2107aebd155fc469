// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { jumpRequest } from "@/shell/navigation/jump-request";
import {
  navigationState,
  setLeftContent,
  setSearchQuery,
  startScopedSearch,
} from "@/shell/navigation/navigation-state";
import { clearRecentChats } from "@/shell/navigation/recent-chats";
import { rightPanel } from "@/shell/navigation/right-panel";
import { openHub, selectChat } from "@/shell/navigation/select-chat";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { SearchPanel } from "./SearchPanel";
import { type SearchResults, searchResults } from "./search-engine";

let client: TestClient;
const idle = searchResults.get();

beforeEach(() => {
  client = new TestClient();
  openHub();
  clearRecentChats();
  setLeftContent("search");
});
afterEach(() => {
  cleanup();
  searchResults.set(idle);
  clientAtom.set(null);
});

const message = create(MessageSchema, { msgId: 1n, text: { text: "the lantern" } });
const lines = () => document.body.textContent;
const show = () => render(<SearchPanel />, { wrapper: TooltipProvider });
/** What is worked out from stores is drawn after the turn that changed them. */
const press = (element: HTMLElement) =>
  act(async () => {
    fireEvent.click(element);
    await new Promise((resolve) => setTimeout(resolve));
  });

test.each<[string, string, Partial<SearchResults>, string[], string[]]>([
  ["one letter", "z", {}, [], ["No results found", "No messages found"]],
  ["nothing anywhere", "zz", {}, ["No results found"], ["No messages found"]],
  ["a chat, but no message", "hi", {}, ["Your chats", "No messages found"], ["No results found"]],
  [
    "everything on its way",
    "zz",
    { isLoading: true, isGlobalLoading: true },
    ["Global search", "Searching…"],
    ["No results found"],
  ],
  [
    "messages of the last word",
    "zz",
    { isLoading: true, messages: [message] },
    ["the lantern", "Searching…"],
    ["1 message found"],
  ],
  ["messages", "zz", { messages: [message] }, ["the lantern", "1 message found"], ["Searching…"]],
])("the search says what there is for %s", (_, query, results, shown, absent) => {
  client.addChat({ title: "Hikes" });
  searchResults.set({ ...idle, ...results });
  setSearchQuery(query);
  show();
  for (const text of shown) expect(lines()).toContain(text);
  for (const text of absent) expect(lines()).not.toContain(text);
});

test("a reply in a thread is found at the root, with its thread beside it", async () => {
  const chatId = client.addChat();
  const timelineId = client.stores.chats.get(chatId)?.timelineId;
  client.addMessages(uuidToString(timelineId) ?? "", { 3: undefined, 4: 3n });
  const reply = create(MessageSchema, { timelineId, msgId: 4n, text: { text: "I agree" } });
  searchResults.set({ ...idle, messages: [reply] });
  setSearchQuery("agree");
  show();
  await press(screen.getByRole("button", { name: /I agree/ }));
  expect(navigationState.get().selectedChatId).toBe(chatId);
  expect(jumpRequest.get()?.msgId).toBe(3n);
  expect(rightPanel.get()).toEqual({ kind: "thread", chatId, rootMsgId: 3n });
});

test("a forum opens as its topics, none of them filtered by what was searched for", () => {
  const forumId = client.addChat({ kind: ChatKind.FORUM, title: "Garden" });
  setSearchQuery("gar");
  show();
  fireEvent.click(screen.getByText("Garden"));
  expect(navigationState.get()).toMatchObject({
    content: "forumTopics",
    forumId,
    searchQuery: "",
    selectedChatId: null,
  });
});

test("before a word is typed the last chats are offered, until the user clears them", async () => {
  const boris = makeUser({ displayName: "Boris", handle: "boris_k" });
  client.stores.users.setKey(idOf(boris), boris);
  const dmUserAId = uuidFromString(client.selfId);
  selectChat(client.addChat({ kind: ChatKind.DIRECT, dmUserAId, dmUserBId: boris.id }));
  selectChat("left since");
  show();
  expect(lines()).toContain("Boris@boris_k");
  await press(screen.getByText("Clear"));
  expect(lines()).toContain("Type at least 2 characters");
});

test("who leaves the chat that is searched leaves the search", () => {
  startScopedSearch("unknown");
  setSearchQuery("la");
  show();
  expect(lines()).toContain("This chat");
  fireEvent.click(screen.getByLabelText("Clear scope"));
  expect(navigationState.get()).toMatchObject({ content: "chats", searchQuery: "" });
});
