// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { MessageSchema, PollSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, render } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { emptyWindow, refreshWindowView } from "@/client/world/timeline-window";
import { DEFAULT_CHAT_CAPABILITIES } from "@/derived/messages/capabilities";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { type MessageContentProps, messageContent } from "@/shell/slots/message-bubble";
import { makeUser, TestClient } from "@/shell/testing/test-client";
import { MessageList } from "./MessageList";

const makePoll = (msgId: bigint) => create(PollSchema, { msgId });

/** The ids of the bubbles that were drawn since the last look. */
const drawn: number[] = [];
/**
 * Takes the ids out, so the next look starts from nothing; sorted, because the order of drawing
 * doesn't matter here.
 */
const lookAt = () => drawn.splice(0).sort((a, b) => a - b);

/** Stands in each bubble and is drawn with it. */
const Counter = ({ row }: MessageContentProps) => {
  drawn.push(Number(row.msgId));
  return null;
};

/**
 * Does nothing until `fill` has returned the function that `afterEach` calls.
 */
let empty = () => {};
beforeEach(() => {
  empty = messageContent.poll.fill(Counter);
});
afterEach(() => {
  cleanup();
  empty();
});

test("a message draws itself and the one whose run it continues; reading draws no bubble", async () => {
  const client = new TestClient();
  const chatId = client.addChat();
  const timelineId = uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
  const kira = makeUser({ displayName: "Kira" });
  client.stores.users.setKey(uuidToString(kira.id) ?? "", kira);
  // Puts `count` messages in the window, the first three from the user and the rest from Kira.
  // Messages already there keep their objects: after `write(10)`, `write(11)` brings only message
  // 11 as a new one. If all were made anew, a redraw could come from the changed objects and the
  // test would prove nothing.
  const write = (count: number) => {
    const messages = Array.from({ length: count }, (_, index) =>
      create(MessageSchema, {
        msgId: BigInt(index + 1),
        senderUserId: index < 3 ? uuidFromString(client.selfId) : kira.id,
        text: { text: `Message ${index}` },
        createdAtMs: 1000n,
      }),
    );
    const before = client.stores.windows.get(timelineId);
    const kept = messages.map((message, index) => before?.messages[index] ?? message);
    const polls = new Map(kept.map(({ msgId }) => [String(msgId), pollOf(msgId)]));
    const window = { ...emptyWindow(), slices: [{ messages: kept }], polls };
    client.stores.windows.setKey(timelineId, refreshWindowView(window, BigInt(count)));
  };
  const polls = new Map<bigint, ReturnType<typeof makePoll>>();
  // Gives the same poll object for an id at every write, for the same reason. `write` reads this
  // constant, so it can't be called above this line.
  const pollOf = (msgId: bigint) => {
    const poll = polls.get(msgId) ?? makePoll(msgId);
    polls.set(msgId, poll);
    return poll;
  };
  write(10);
  const nothing = vi.fn();
  const actions = {
    onReply: nothing,
    onEdit: nothing,
    onDelete: nothing,
    onTogglePin: nothing,
    onToggleSelected: nothing,
    onReactToggle: nothing,
    onJumpToMessage: nothing,
    onLoadOlder: nothing,
  };
  // The handlers are shared between draws, but the set of selected messages is a new one each
  // time, and even so no bubble may be drawn again.
  const draw = (lastReadMsgId: bigint) => (
    <MessageList
      {...actions}
      target={{ chatId, timelineId }}
      caps={DEFAULT_CHAT_CAPABILITIES}
      lastReadMsgId={lastReadMsgId}
      isLoading={false}
      hasOlder={false}
      hasNewer={false}
      activeMessageId={null}
      selectedMessageIds={new Set()}
      isSelectionMode={false}
    />
  );
  // Waits 20 ms of real time inside `act`, so that work put off by the change is done before the
  // draws are counted.
  const settled = (change: () => void) =>
    act(async () => {
      change();
      await new Promise((resolve) => setTimeout(resolve, 20));
    });
  const { rerender } = render(draw(10n));
  await settled(() => {});
  // Counts draws, not different ids: a bubble drawn twice while the list settles would make it
  // eleven.
  expect(lookAt()).toHaveLength(10);

  await settled(() => write(11));
  // Message 10 is drawn again because 11 has the same sender and time and continues its run.
  expect(lookAt()).toEqual([10, 11]);
  await settled(() => rerender(draw(11n)));
  // Id 2 lies among the user's own messages, 1 to 3. Both changes are made before one look, so
  // neither may draw a bubble.
  await settled(() => client.stores.othersRead.setKey(timelineId, 2n));
  expect(lookAt()).toEqual([]);
});
