// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { emptyWindow } from "@/client/world/timeline-window";
import { uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { chatRefOf } from "@/text/chat-names";
import { useWriting } from "./use-writing";

afterEach(() => {
  cleanup();
  clientAtom.set(null);
});

test("the arrow up takes the last own message that is still there", () => {
  const client = new TestClient();
  const target = chatRefOf(client.stores.chats.get(client.addChat()));
  if (!target) throw new Error("the chat has no timeline");
  const senderUserId = uuidFromString(client.selfId);
  const messages = [
    create(MessageSchema, { msgId: 1n, senderUserId, text: { text: "Tea?" } }),
    create(MessageSchema, { msgId: 2n, senderUserId, isDeleted: true }),
  ];
  const window = { ...emptyWindow(), slices: [{ messages }], messages };
  client.stores.windows.setKey(target.timelineId, window);
  const { result } = renderHook(() => useWriting({ target, remove: () => {} }));
  act(() => {
    result.current.composer.onEditLast();
  });
  expect(result.current.composer.editingRow?.msgId).toBe(1n);
});
