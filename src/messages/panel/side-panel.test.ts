/*
 * Checks when the side panel's watcher loads and when it holds back, by counting calls on a test
 * client. A test fills the stores, starts the watcher, then moves the panel or the stores. The
 * tests share `client` and `stop`, so both are renewed or run down around each one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { threadKey, threadLoading } from "@/derived/messages/thread-loading";
import { uuidToString } from "@/schema/ids";
import { introduce } from "@/shell/brings";
import { clearRightPanel, openInfoPanel, openThreadPanel } from "@/shell/navigation/right-panel";
import { idOf, makeChat, TestClient } from "@/shell/testing/test-client";
import { brings } from "./brings";
import { watchSidePanel } from "./side-panel";

let client: TestClient;
let stop = () => {};
const start = () => {
  stop = watchSidePanel(client.asClient());
};
/**
 * A timer fires after the promise steps already waiting, so the loader has lowered its flag by
 * then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

introduce(brings);
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  stop();
  clearRightPanel();
});

test("the info panel has its members, once the chat is known", async () => {
  const chat = makeChat();
  start();
  openInfoPanel(idOf(chat));
  expect(client.chats.listParticipants).not.toHaveBeenCalled();
  client.stores.chats.setKey(idOf(chat), chat);
  // A new object for the same chat, or the tab asked for by name, leaves the key as it was: one
  // call in all.
  client.stores.chats.setKey(idOf(chat), { ...chat });
  openInfoPanel(idOf(chat), "members");
  expect(client.chats.listParticipants.mock.calls).toEqual([[idOf(chat), undefined, 100]]);
});

test("a thread is loaded with its first message, and again only when there is news", async () => {
  const chatId = client.addChat();
  const timelineId = uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
  client.stores.timelineRevisions.setKey(timelineId, 1);
  start();
  const open = async () => {
    // Closing empties the watcher's last key; otherwise the same thread would count as loaded.
    clearRightPanel();
    client.timeline.loadHistory.mockClear();
    openThreadPanel(chatId, 7n);
    const isLoading = threadLoading.get(threadKey(timelineId, 7n));
    await settle();
    return [client.timeline.loadHistory.mock.calls.length, isLoading];
  };
  expect(await open()).toEqual([2, true]);
  expect(threadLoading.get(threadKey(timelineId, 7n))).toBe(false);
  client.addMessages(timelineId, { 7: undefined });
  expect(await open()).toEqual([0, false]);
  client.stores.timelineRevisions.setKey(timelineId, 2);
  expect(await open()).toEqual([1, true]);

  // The service has forgotten the log meanwhile: the open thread is loaded again.
  client.timeline.loadHistory.mockClear();
  client.stores.windows.delKey(timelineId);
  client.stores.timelineRevisions.setKey(timelineId, 3);
  // The window is back without message 7, so replies and root are both fetched. Message 10 finds
  // the history present and adds no call.
  client.addMessages(timelineId, { 9: undefined });
  client.addMessages(timelineId, { 10: undefined });
  expect(client.timeline.loadHistory).toHaveBeenCalledTimes(2);
});
