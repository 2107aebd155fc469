// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { emptyWindow } from "@/client/world/timeline-window";
import type { MessageRow } from "@/derived/messages/message-row";
import { uuidFromString } from "@/schema/ids";
import { replyQuoteStore, setReplyQuote } from "@/shell/reply-quote";
import { TestClient } from "@/shell/testing/test-client";
import { chatRefOf } from "@/text/chat-names";
import { useWriting } from "./use-writing";

// The client atom outlives a single test. Hooks are unmounted first, so nothing still rendered
// meets the null client.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
});

test("a plain answer quotes nothing, also to the message that was quoted just before", () => {
  const client = new TestClient();
  const target = chatRefOf(client.stores.chats.get(client.addChat()));
  if (!target) throw new Error("the chat has no timeline");
  // Only `msgId` is filled in; the cast hides that all other fields of the row are absent.
  const row = { msgId: 7n } as MessageRow;
  const { result } = renderHook(() => useWriting({ target, remove: () => {} }));
  const inThread = { timelineId: target.timelineId, threadRootMsgId: 7n, msgId: 8n, text: "rope" };
  const inChat = { ...inThread, threadRootMsgId: undefined, msgId: 7n };
  // Both quotes are tried against a reply to message 7 in the chat itself. The first belongs to
  // that very message and place and must go; the second was taken in the thread under message 7
  // and must stay.
  for (const [quote, left] of [
    [inChat, null],
    [inThread, inThread],
  ]) {
    // The store is shared by both rounds, so it is set anew before the reply.
    setReplyQuote(quote ?? null);
    act(() => result.current.reply(row));
    expect(replyQuoteStore.get()).toEqual(left);
  }
});

test("the arrow up takes the last own message that is still there", () => {
  const client = new TestClient();
  const target = chatRefOf(client.stores.chats.get(client.addChat()));
  if (!target) throw new Error("the chat has no timeline");
  const senderUserId = uuidFromString(client.selfId);
  // Message 2 is the later one and also the user's own, but it is deleted, so the search has to go
  // on to message 1.
  const messages = [
    create(MessageSchema, { msgId: 1n, senderUserId, text: { text: "Tea?" } }),
    create(MessageSchema, { msgId: 2n, senderUserId, isDeleted: true }),
  ];
  const window = { ...emptyWindow(), slices: [{ messages }], messages };
  // The window is stored before the hook is rendered, so the messages are there from its first
  // render.
  client.stores.windows.setKey(target.timelineId, window);
  const { result } = renderHook(() => useWriting({ target, remove: () => {} }));
  act(() => {
    result.current.composer.onEditLast();
  });
  // Read from `result.current` again after `act`, since a new render replaces the object that the
  // call was made on.
  expect(result.current.composer.editingRow?.msgId).toBe(1n);
});
