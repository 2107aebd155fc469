// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import { renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useListNavigation } from "@/shell/navigation/list-navigation";
import {
  changeNavigation,
  type NavigationState,
  navigationState,
  startOfNavigation,
} from "@/shell/navigation/navigation-state";
import { searchPanelSlot } from "@/shell/slots/chat-list";
import { TestClient } from "@/shell/testing/test-client";
import { leftColumnKeyboardEffect } from "./left-keys";

/**
 * Made anew for each test; the last ones write the user's settings into its stores.
 */
let client: TestClient;
/**
 * Stands in each list as the function that opens a row, so its calls show which key was opened.
 */
const open = vi.fn();

/** As a list does that is drawn; returns what takes it away. */
function showList(keys: readonly string[]): () => void {
  // scrollToIndex does nothing here, as no rows are drawn that could scroll.
  const list = { keys, scrollToIndex() {}, open };
  return renderHook(() => useListNavigation(list)).unmount;
}

beforeEach(() => {
  client = new TestClient();
  // Three kinds of target: an input that takes text, a button that has its own use for Enter, and
  // a paragraph that wants no keys.
  document.body.innerHTML = `<input id="field" /><button id="bell"></button><p id="text"></p>`;
  // The handler is attached by hand, so the tests need no mounted column.
  document.addEventListener("keydown", leftColumnKeyboardEffect);
  showList(["a", "b"]);
});
// Listener and navigation state outlive a test: a second listener would handle keys twice, and a
// leftover highlight would shift the next start.
afterEach(() => {
  document.removeEventListener("keydown", leftColumnKeyboardEffect);
  navigationState.set(startOfNavigation);
});

/** Whether somebody took the key. */
function press(key: string, on = "text", init: KeyboardEventInit = {}): boolean {
  // Letters get the code of a physical key, "f" becoming "KeyF"; other names such as "ArrowDown"
  // or "," serve as their own code.
  const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : key;
  const event = new KeyboardEvent("keydown", {
    ...{ key, code, bubbles: true, cancelable: true },
    ...init,
  });
  // dispatchEvent gives false once preventDefault was called, so the negation means "taken". An id
  // that isn't in the page would give true as well, so the target must exist.
  return !document.getElementById(on)?.dispatchEvent(event);
}

// Columns: name, key, highlight before, target, whether the key is taken, highlight after. From
// "b", ArrowDown asks for index 2, which is held at 1, so "b" stays and the key still counts as
// taken. "gone" isn't in the list, so even ArrowUp lands on index 0, "a".
test.each<[string, string, string | null, string, boolean, string | null]>([
  ["the first row", "ArrowDown", null, "text", true, "a"],
  ["the next row", "ArrowDown", "a", "text", true, "b"],
  ["no row after the last", "ArrowDown", "b", "text", true, "b"],
  ["no row before the first", "ArrowUp", "a", "text", true, "a"],
  ["the first row when the old one is gone", "ArrowUp", "gone", "text", true, "a"],
  ["nothing while somebody writes", "ArrowDown", "a", "field", false, "a"],
])("arrows reach %s", (_, key, from, on, isTaken, to) => {
  changeNavigation({ navHighlightKey: from });
  expect([press(key, on), navigationState.get().navHighlightKey]).toEqual([isTaken, to]);
});

test("Enter opens the row that is reached, unless a button has the focus", () => {
  // Nothing is highlighted yet, so there is no row to open.
  expect(press("Enter")).toBe(false);
  changeNavigation({ navHighlightKey: "b" });
  // The button only has to be the event's target; no real focus is set.
  expect([press("Enter", "bell"), press("Enter")]).toEqual([false, true]);
  expect(open.mock.calls).toEqual([["b"]]);
});

test("no key opens a chat of a list that is gone", () => {
  // Mounts a list and takes it away at once. The keys "a" and "b" from the setup don't come back,
  // or the highlighted "a" would open.
  showList(["c"])();
  changeNavigation({ navHighlightKey: "a" });
  expect([press("ArrowDown"), press("Enter")]).toEqual([false, false]);
});

// The open chat makes the list's actions rest; the other two states end the handler before any
// hotkey is matched.
test.each<[string, Partial<NavigationState>]>([
  ["a chat is open", { selectedChatId: "a" }],
  ["new chats are made", { isCreatePeerOpen: true }],
  ["a chat is administered", { peerSettingsChatId: "a" }],
])("the list has no keys while %s", (_, state) => {
  changeNavigation(state);
  expect([press("ArrowDown"), navigationState.get().navHighlightKey]).toEqual([false, null]);
});

test("nothing happens beneath an open menu, nor with a key that somebody took", () => {
  document.body.insertAdjacentHTML("beforeend", `<div role="menu" data-state="open"></div>`);
  // Ctrl and "," would open the settings, so this shows that the menu holds back more than the
  // list's keys.
  expect([press("ArrowDown"), press(",", "text", { ctrlKey: true })]).toEqual([false, false]);
  document.querySelector("[role='menu']")?.remove();
  // The paragraph hears the key before it bubbles up to the document, so the handler meets an
  // event that is already prevented. That also makes the result of press useless here, hence the
  // look at the highlight.
  document.getElementById("text")?.addEventListener("keydown", (event) => event.preventDefault());
  press("ArrowDown");
  expect(navigationState.get().navHighlightKey).toBeNull();
});

test("Escape leads from a forum back to the chats; the user's own keys count", () => {
  // With the plain chats shown there is nowhere to go back to, and the key is left alone.
  expect(press("Escape")).toBe(false);
  changeNavigation({ content: "forumTopics", forumId: "a" });
  expect([press("Escape"), navigationState.get().forumId]).toEqual([true, null]);
  // The settings carry the app's part as encoded JSON. The override replaces the default: Ctrl and
  // "," no longer works, Alt and S does.
  const app = new TextEncoder().encode(JSON.stringify({ hotkeys: { "app.settings": "Alt+S" } }));
  client.stores.settings.set(create(UserSettingsSchema, { app }));
  expect(press(",", "text", { ctrlKey: true })).toBe(false);
  expect(press("s", "text", { altKey: true })).toBe(true);
  expect(navigationState.get().isSettingsOpen).toBe(true);
});

test("a plain letter that was made a hotkey can still be typed", () => {
  const app = new TextEncoder().encode(JSON.stringify({ hotkeys: { "app.settings": "S" } }));
  client.stores.settings.set(create(UserSettingsSchema, { app }));
  // The same key on two targets: in the input it remains text, on the paragraph it opens the
  // settings.
  expect([press("s", "field"), navigationState.get().isSettingsOpen]).toEqual([false, false]);
  expect([press("s"), navigationState.get().isSettingsOpen]).toEqual([true, true]);
});

test("the search opens only when there is one", () => {
  const keys = { ctrlKey: true, shiftKey: true };
  expect(press("f", "text", keys)).toBe(false);
  // A panel that draws nothing is enough, as only the slot being filled counts.
  const empty = searchPanelSlot.fill(() => null);
  expect([press("f", "text", keys), navigationState.get().content]).toEqual([true, "search"]);
  // The slot is shared by the whole module, so it is emptied again.
  empty();
});
