/*
 * Checks two things about an open chat: when its messages may be shown, and when new unread
 * messages reach the chat list. Both run against a `TestClient` with one selected chat and fake
 * timers. The tests write straight into the stores and read the outcome back from `isIncomplete`
 * or the derived list rows. As those stores outlive a test, they are reset after each one.
 */
import { create } from "@bufbuild/protobuf";
import { ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { chatListRows } from "@/derived/chats/chat-list";
import { memberPages } from "@/derived/chats/participants";
import { agendaLoaded } from "@/derived/events/agenda";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { uuidToString } from "@/schema/ids";
import { navigationState, startOfNavigation } from "@/shell/navigation/navigation-state";
import { TestClient } from "@/shell/testing/test-client";
import { holdNewCount } from "./hold-new-count";
import { isIncomplete } from "./use-opening";

let client: TestClient;
let chatId: string;
let timelineId: string;
beforeEach(() => {
  // Has to come before `holdNewCount` sets its timer, or advancing the clock would not fire it.
  vi.useFakeTimers();
  client = new TestClient();
  chatId = client.addChat({ title: "Hikes" });
  timelineId = uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
  navigationState.set({ ...startOfNavigation, selectedChatId: chatId });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  navigationState.set(startOfNavigation);
  pinnedByTimeline.clear();
  agendaLoaded.set(false);
  clientAtom.set(null);
});

test("messages wait for all that changes the header or their names", () => {
  const look = () => isIncomplete(client.asClient(), { chatId, timelineId });
  // Each entry brings one thing that is waited for: pins, members, roles, agenda. Empty lists do,
  // since what counts is that an answer came.
  const arrivals = [
    () => pinnedByTimeline.setKey(timelineId, { messages: [], loading: false }),
    () => memberPages(client).setKey(chatId, { cursor: null, loading: false }),
    () => client.world.tables.chatRoles.setKey(chatId, []),
    () => agendaLoaded.set(true),
  ];
  // Looking before each arrival proves that the things already there are not enough; only after
  // the fourth does the result turn false.
  for (const arrive of arrivals) {
    expect(look()).toBe(true);
    arrive();
  }
  expect(look()).toBe(false);
});

test("what comes into the open chat counts only when it stays unread", () => {
  // This file runs without a DOM environment, and `holdNewCount` asks `document.hasFocus()`.
  vi.stubGlobal("document", { hasFocus: () => true });
  const receive = (unreadCount: number) =>
    client.world.tables.readStates.setKey(timelineId, create(ReadStateSchema, { unreadCount }));
  const shown = () => chatListRows(client.asClient()).get()[0]?.unreadCount;
  const stop = holdNewCount(client.asClient());
  receive(1);
  expect(shown()).toBe(0);
  // Read within the moment: the hold ends at once and its timer is cleared, so nothing turns up
  // later.
  receive(0);
  vi.advanceTimersByTime(1000);
  expect(shown()).toBe(0);

  receive(1);
  // The count was already above 0, so this starts no new hold; the one from the first message
  // still covers it.
  receive(2);
  expect(shown()).toBe(0);
  vi.advanceTimersByTime(1000);
  // 1000 ms is past the 600 ms hold, so the full count of 2 appears.
  expect(shown()).toBe(2);
  // Nobody looks at the page.
  receive(0);
  // Without focus no hold begins, and the 1 shows without any wait.
  vi.stubGlobal("document", { hasFocus: () => false });
  receive(1);
  expect(shown()).toBe(1);
  stop();
});
