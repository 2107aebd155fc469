// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { act, cleanup, renderHook } from "@testing-library/react";
import { toast } from "sonner";
import { afterEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { SyncPhase } from "@/wire/phases";
import { useLossTold } from "./use-loss-told";

// Restoring the mocks matters as well: the spy sits on the shared `toast` object and would
// otherwise carry its calls into the next row.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.restoreAllMocks();
});

// The last column lists the titles expected in toasts, and an empty list means silence. "Hikes" is
// the group or forum and "Routes" the topic, so the title shows which loss is told.
test.each([
  ["out of a group", { kind: ChatKind.GROUP }, ["Hikes"]],
  ["out of one's own, by another device", { kind: ChatKind.GROUP, isOwn: true }, []],
  ["banned, which the bell tells", { kind: ChatKind.GROUP, isBanned: true }, []],
  ["out of a forum, from a topic", { kind: ChatKind.FORUM }, ["Hikes"]],
  ["a topic that somebody else deleted", { kind: ChatKind.FORUM, isKept: true }, ["Routes"]],
  ["a topic of one's own forum", { kind: ChatKind.FORUM, isKept: true, isOwn: true }, []],
])("the open chat is gone: %s", async (_, facts: Record<string, unknown>, titles) => {
  const told = vi.spyOn(toast, "message").mockReturnValue("");
  const client = new TestClient();
  const { chats, notifications, syncPhase } = client.stores;
  // Set before the hook mounts, so the chat disappears while the client counts as live.
  syncPhase.set(SyncPhase.Live);
  // Makes the user the owner, the case in which the loss is expected to stay untold.
  const ownerUserId = facts.isOwn ? uuidFromString(client.selfId) : undefined;
  const kind = facts.kind as ChatKind;
  const id = client.addChat({ kind, title: "Hikes", ownerUserId });
  const parentChatId = uuidFromString(id);
  const isForum = kind === ChatKind.FORUM;
  // For a forum the open chat is a topic within it; otherwise it is the added chat itself.
  const openId = isForum
    ? client.addChat({ kind: ChatKind.TOPIC, title: "Routes", parentChatId })
    : id;
  // `useRow` follows the table, so deleting the row renders the hook again with the same id and no
  // chat.
  renderHook(() => useLossTold(openId, useRow(chats, openId)));
  // The notification is there before the chat goes, so the hook can already find it when it
  // notices the loss.
  if (facts.isBanned) {
    const ban = { kind: NotificationKind.BANNED, chatId: parentChatId };
    notifications.setKey("ban", create(NotificationSchema, ban));
  }
  // Unless the row keeps the forum, both chats go within one `act`: the topic first, then its
  // forum. That separates leaving a forum from losing one topic.
  await act(async () => {
    chats.delKey(openId);
    if (!facts.isKept) chats.delKey(id);
  });
  // Compares the whole list of calls, so a second toast for the same loss would fail the row too.
  expect(told.mock.calls.map(([title]) => title)).toEqual(titles);
});
