// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { MessageSchema, type PollVote, TodoSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { randomUuid, uuidFromString } from "@/schema/ids";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { TestClient } from "@/shell/testing/test-client";
import { UlmeraError } from "@/wire/ulmera-error";
import { LinkCard } from "./LinkCard";
import { loadPollVoters, pollKey, pollVotersStore } from "./poll-voters";
import { TodoBubble } from "./TodoBubble";

const timelineId = randomUuid();
let client: TestClient;

// Helpers read `client` when they are called, so they get the one made for the running test.
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  // Unmounting comes first, so that no component is still on the page when the current client
  // becomes null.
  cleanup();
  clientAtom.set(null);
  vi.restoreAllMocks();
});

/** What a part of a message by somebody else gets. */
function content(
  message: MessageInitShape<typeof MessageSchema>,
  row: Partial<MessageRow> = {},
): MessageContentProps {
  // What a test passes as `row` wins over these defaults; `message` is added after both and can't
  // be replaced that way.
  const whole = { key: "m:1", msgId: 1n, isOwn: false, senderId: null, reactions: [], ...row };
  return {
    row: { ...whole, message: create(MessageSchema, message) },
    target: { chatId: randomUuid(), timelineId },
    isOut: false,
    hasText: false,
  };
}

/**
 * The items cover three states: done only by somebody else, done by somebody else and the user,
 * and not done. `options` come last, so a test may set permissions or bring other items.
 */
function showTodo(options: MessageInitShape<typeof TodoSchema>): void {
  const by = (...ids: string[]) => ids.map((id) => ({ userId: uuidFromString(id) }));
  const todo = create(TodoSchema, {
    items: [
      { itemId: 1, title: { text: "Lamps" }, completions: by(randomUuid()) },
      { itemId: 2, title: { text: "Maps" }, completions: by(randomUuid(), client.selfId) },
      { itemId: 3, title: { text: "Tea" } },
    ],
    ...options,
  });
  render(<TodoBubble {...content({}, { todo })} />);
}
/**
 * The async `act` lets the request behind a click settle. Otherwise a pending tick could still
 * disable the rows at the next press.
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByText(name)));

test("people tick and untick items, but not what only others did", async () => {
  showTodo({ othersCanComplete: true });
  await press("Lamps");
  await press("Maps");
  await press("Tea");
  // Lamps sends nothing, as only somebody else did it. Maps has a completion by the user, so false
  // is sent; Tea has none, so true is.
  expect(client.timeline.setTodoCompletion.mock.calls).toEqual([
    [timelineId, 1n, 2, false],
    [timelineId, 1n, 3, true],
  ]);
  // With two lists on the page `getByText` would find each name twice and throw.
  cleanup();
  showTodo({});
  await press("Tea");
  // Without the permission, and with `isOwn` false, the row is disabled: the count stays at the 2
  // calls from before.
  expect(client.timeline.setTodoCompletion.mock.calls).toHaveLength(2);
  expect(screen.queryByText("Add item")).toBeNull();
});

test("a new item is added once, and one that couldn't be comes back into the field", async () => {
  showTodo({ othersCanAppend: true });
  // Keeps the texts of each call and skips the ids of the timeline and the message.
  const added = () =>
    client.timeline.appendTodoItems.mock.calls.map(([, , items]) => items.map(({ text }) => text));
  const write = async (text: string) => {
    await press("Add item");
    fireEvent.change(screen.getByRole("textbox"), { target: { value: text } });
  };
  const leave = (how: typeof fireEvent.blur) => act(async () => how(screen.getByRole("textbox")));
  await write("  Rope ");
  // Enter and then blur reach the same field, and both could finish it: the item must still be
  // sent once.
  await act(async () => {
    const field = screen.getByRole("textbox");
    fireEvent.keyDown(field, { key: "Enter" });
    fireEvent.blur(field);
  });
  // Spaces alone count as empty and send nothing, while "  Rope " has arrived trimmed.
  await write("   ");
  await leave(fireEvent.blur);
  expect(added()).toEqual([["Rope"]]);
  // Just the next call fails, which is the one for Cups.
  client.timeline.appendTodoItems.mockRejectedValueOnce(new Error("no line"));
  await write("Cups");
  await leave(fireEvent.blur);
  // The field is open again without another press of the button, and holds the text that failed.
  expect(screen.getByRole("textbox")).toHaveProperty("value", "Cups");
});

test.each([
  ["invite", "expired", "The invite link has expired"],
  ["invite", "invalid", "The link is invalid or already used"],
  ["chat", "banned", "Invitation unavailable"],
] as const)("a dead invitation says why: %s %s", async (scope, kind, reason) => {
  // Has to come before the render, so that timers started by the card are fake ones which
  // `runAllTimersAsync` can run.
  vi.useFakeTimers();
  // Nests one case in another, such as `expired` inside `invite`. The cast is there because
  // TypeScript can't pair the two strings from the table.
  const detail = { case: scope, value: { kind: { case: kind, value: {} } } };
  const domain = create(DomainErrorSchema, { detail } as MessageInitShape<
    typeof DomainErrorSchema
  >);
  client.invites.previewLink.mockRejectedValue(new UlmeraError(9, "refused", domain));
  render(<LinkCard {...content({})} link={{ kind: "secret", secret: "x" }} isAlone />);
  await act(() => vi.runAllTimersAsync());
  expect(screen.getByText(reason)).toBeTruthy();
  // `restoreAllMocks` doesn't bring back the real timers, so the test does it.
  vi.useRealTimers();
});

test("a message that is nothing but a link keeps it when there is no card", async () => {
  vi.useFakeTimers();
  const words = content({ text: { text: "https://ulmera.test/@nobody" } });
  render(<LinkCard {...words} link={{ kind: "handle", handle: "nobody" }} isAlone />);
  await act(() => vi.runAllTimersAsync());
  // With no card to show, the address has to be there as a link, in the words of the message.
  expect(screen.getByRole("link").textContent).toBe("https://ulmera.test/@nobody");
  vi.useRealTimers();
});

test("the newest request for voters wins, and an option that fails has none", async () => {
  const id = randomUuid();
  const votes = [{ userId: uuidFromString(id) } as PollVote];
  // Replaced inside the promise below, so that the test can choose when the first request ends.
  let answerFirst = (_: object) => {};
  client.timeline.listPollVoters.mockReturnValueOnce(
    new Promise<object>((done) => {
      answerFirst = done;
    }),
  );
  // Isn't awaited, as it hangs until `answerFirst` is called. It has taken the hanging answer by
  // the time the next ones are queued.
  const first = loadPollVoters(timelineId, 1n, [1]);
  // Queued answers go out in the order of the calls: option 1 gets the votes and option 2 the
  // error.
  client.timeline.listPollVoters.mockResolvedValueOnce({ votes });
  client.timeline.listPollVoters.mockRejectedValueOnce(new Error("no line"));
  await loadPollVoters(timelineId, 1n, [1, 2]);
  // The older request ends last. If its answer were stored, option 1 would lose its voter and
  // option 2 would be missing from the map.
  answerFirst({ votes: [] });
  await first;
  expect(pollVotersStore(client.asClient()).get(pollKey(timelineId, 1n))).toEqual({
    byOption: new Map([
      [1, [id]],
      [2, []],
    ]),
    loading: false,
  });
});
