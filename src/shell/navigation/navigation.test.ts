/*
 * Drives the navigation stores through their own actions and reads the results back from the
 * stores, or from the recorded calls of a TestClient. The stores belong to their modules, so they
 * outlive a single test. Opening the hub before each one resets the selection, search, forum and
 * right panel, but not the recent chats, the jump nonce or the wish to see the info panel.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { makeUser, TestClient } from "../testing/test-client";
import { consumeJump, jumpRequest, requestJump } from "./jump-request";
import {
  closeSearch,
  navigationState,
  openForumTopics,
  selectedChatIdAtom,
  setNavHighlight,
  startScopedSearch,
} from "./navigation-state";
import { openUserPeek, userPeek } from "./peeks";
import { pushRecentChat, recentChatIds } from "./recent-chats";
import {
  closeRightPanel,
  openInfoPanel,
  openPinnedPanel,
  rightInfoOpen,
  rightPanel,
} from "./right-panel";
import { openHub, selectChat } from "./select-chat";

let client: TestClient;
beforeEach(() => {
  // Comes before openHub, which may already tell the current client to hide a chat that the
  // previous test left selected.
  client = new TestClient();
  openHub();
});

// The second "a" equals the selected id, so nothing is sent. "b" hides "a" before it is shown, and
// the hub hides "b" without showing another.
test("the client hears which chat is on screen, and nothing when it stays the same", () => {
  selectChat("a");
  selectChat("a");
  selectChat("b");
  openHub();
  expect(client.chats.show.mock.calls).toEqual([["a"], ["b"]]);
  expect(client.chats.hide.mock.calls).toEqual([["a"], ["b"]]);
  expect(navigationState.get()).toMatchObject({ isHubOpen: true, selectedChatId: null });
});

test("home leaves the person who was only looked at", () => {
  openUserPeek(makeUser());
  openHub();
  expect(userPeek.get()).toBeNull();
});

// The highlight falls back from the new chat to the present row and then to the chat being left,
// so "b" wins over "a" here.
test("selecting no chat keeps the row that the keyboard has reached", () => {
  selectChat("a");
  setNavHighlight("b");
  selectChat(null);
  expect(navigationState.get().navHighlightKey).toBe("b");
});

test("the info panel goes along to the next chat, other panels stay behind", () => {
  selectChat("a");
  openInfoPanel("a", "files");
  // Without a tab, a panel already open for this chat isn't replaced, which is why "files"
  // survives.
  openInfoPanel("a");
  expect(rightPanel.get()).toMatchObject({ kind: "info", tab: "files" });
  selectChat("b");
  expect(rightPanel.get()).toEqual({ kind: "info", chatId: "b" });
  openPinnedPanel("b");
  selectChat("a");
  // Moving away clears the pinned panel but leaves the stored wish alone; only closeRightPanel on
  // an info panel turns that off.
  expect([rightPanel.get(), rightInfoOpen.get()]).toEqual([null, true]);
  openInfoPanel("a");
  selectChat(null);
  expect([rightPanel.get(), rightInfoOpen.get()]).toEqual([null, true]);
  openInfoPanel("a");
  closeRightPanel();
  expect(rightInfoOpen.get()).toBe(false);
});

// The scoped search leaves forumId set, and closeSearch chooses the list by it.
test("a search ends in the list that it began in", () => {
  openForumTopics("forum");
  startScopedSearch("a");
  closeSearch();
  expect(navigationState.get()).toMatchObject({ content: "forumTopics", searchScopeChatId: null });
});

// Both requests name message 5, so only the nonce can tell that the second is still waiting.
test("a jump that came meanwhile isn't taken for the one that was made", () => {
  requestJump(5n);
  const first = jumpRequest.get()?.nonce ?? 0;
  requestJump(5n, "timeline");
  consumeJump(first);
  expect(jumpRequest.get()).toEqual({ msgId: 5n, timelineId: "timeline", nonce: first + 1 });
});

// Chats 0 and 1 fall out after 22 pushes, leaving 21 down to 2. Pushing 5 again moves it to the
// front, so the length stays 20 and "chat 2" stays last.
test("the twenty chats opened last are remembered once each", () => {
  for (let chat = 0; chat < 22; chat++) pushRecentChat(`chat ${chat}`);
  pushRecentChat("chat 5");
  const ids = recentChatIds.get();
  expect([ids.length, ids[0], ids[1], ids.at(-1)]).toEqual([20, "chat 5", "chat 21", "chat 2"]);
});

test("listeners to a part of the state sleep through the rest", () => {
  const heard: (string | null)[] = [];
  const stop = selectedChatIdAtom.listen((chatId) => heard.push(chatId));
  setNavHighlight("x");
  selectChat("a");
  stop();
  expect(heard).toEqual(["a"]);
});

// Text that isn't a positive number gives the default of 380, while a positive width is clamped to
// between 300 and 600.
test.each([
  ["abc", 380],
  ["0", 380],
  ["-5", 380],
  ["250", 300],
  ["1000", 600],
])("a stored width of %j gives the left column %i px", async (text, expected) => {
  vi.stubGlobal("localStorage", { getItem: () => text });
  // The module has to be evaluated afresh in each case, after the stub is in place, or the store
  // of an earlier import would be read.
  vi.resetModules();
  const { leftColumnWidth } = await import("./left-width");
  expect(leftColumnWidth.get()).toBe(expected);
  vi.unstubAllGlobals();
});
