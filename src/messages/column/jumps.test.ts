// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { jumpRequest } from "@/shell/navigation/jump-request";
import { rightPanel } from "@/shell/navigation/right-panel";
import { TestClient } from "@/shell/testing/test-client";
import { chatRefOf } from "@/text/chat-names";
import { useJumps } from "./use-jumps";

// The atoms are module-wide, so a panel or jump left by one row would be seen by the next.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  rightPanel.set(null);
  jumpRequest.set(null);
});

// The records map a message id to the root of its thread: 7 is a comment under 5, while 5 and 6
// stand in the main timeline.
test.each([
  ["is loaded", { 5: undefined, 6: undefined, 7: 5n }],
  ["has to be loaded first", { 6: undefined }],
])("a comment that %s is shown in its thread, beside its message", async (_, known) => {
  const client = new TestClient();
  const target = chatRefOf(client.stores.chats.get(client.addChat()));
  if (!target) throw new Error("the chat has no timeline");
  const { chatId, timelineId } = target;
  client.addMessages(timelineId, known);
  // Adds the same three messages in both rows. In the second row this is how 7 and its root become
  // known at all.
  const loadAround = vi.fn(async () => {
    client.addMessages(timelineId, { 5: undefined, 6: undefined, 7: 5n });
    return true;
  });
  const { result } = renderHook(() => useJumps({ ...target, isMainTimeline: true, loadAround }));
  await act(() => result.current.jumpTo(7n));
  // The column itself goes to the root, 5, while the request for 7 is addressed to the thread's
  // own timeline, whose id ends in ":5".
  expect(result.current.jump?.msgId).toBe(5n);
  expect(rightPanel.get()).toEqual({ kind: "thread", chatId, rootMsgId: 5n });
  expect(jumpRequest.get()).toMatchObject({ msgId: 7n, timelineId: `${timelineId}:5` });
});
