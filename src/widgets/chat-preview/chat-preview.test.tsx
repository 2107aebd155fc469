// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { type Chat, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { toast } from "sonner";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString } from "@/schema/ids";
import { navigationState } from "@/shell/navigation/navigation-state";
import { openHub } from "@/shell/navigation/select-chat";
import { idOf, makeChat, TestClient } from "@/shell/testing/test-client";
import { historyLayers } from "@/ui/history/history-layers";
import { UlmeraError } from "@/wire/ulmera-error";
import { ChatPreviewCard } from "./ChatPreviewCard";

let client: TestClient;
const onDone = vi.fn();

// Each test gets its own client and starts from the hub, so that calls and the selected chat tell
// only of that test.
beforeEach(() => {
  client = new TestClient();
  openHub();
  onDone.mockReset();
});
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.restoreAllMocks();
});

/**
 * Returns the chat so that a test can compare its id with what the client was asked and with what
 * is open.
 */
const show = (joinPolicy: JoinPolicy, props: { secret?: string; isMember?: boolean } = {}) => {
  const chat = makeChat({ title: "Hikes", joinPolicy });
  render(<ChatPreviewCard chat={chat} onDone={onDone} {...props} />);
  return chat;
};
/**
 * The async act lets the promises started by the click settle before the test looks at the result.
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByText(name)));
const isOpen = (chat: Chat) => navigationState.get().selectedChatId === idOf(chat);

test("an open chat is joined and shown, once for two presses", async () => {
  const chat = show(JoinPolicy.OPEN);
  // Fired without waiting, so the second press comes while the first join is still under way.
  fireEvent.click(screen.getByText("Join"));
  await press("Join");
  expect(client.chats.join.mock.calls).toEqual([[idOf(chat)]]);
  expect([isOpen(chat), onDone.mock.calls.length]).toEqual([true, 1]);
});

test("where somebody decides, the request says what the user wrote", async () => {
  const success = vi.spyOn(toast, "success");
  const chat = show(JoinPolicy.REQUEST);
  await press("Add a message");
  // The spaces around the text show that the request goes out trimmed.
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "  I walk fast " } });
  // A notification has led elsewhere.
  act(historyLayers.leadElsewhere);
  // The card is unmounted and rendered anew, so its state is gone: the text in the request can
  // only come from what was set aside.
  cleanup();
  render(<ChatPreviewCard chat={chat} onDone={onDone} />);
  await press("Request to join");
  expect(client.invites.requestJoin.mock.calls).toEqual([[idOf(chat), "I walk fast"]]);
  expect(success).toHaveBeenCalledWith("Join request sent");
  // Asking is not getting in: the chat stays closed, yet onDone is called.
  expect([isOpen(chat), onDone.mock.calls.length]).toEqual([false, 1]);

  // A request from the user's own id, put into the invites store, must turn the button of the card
  // that is already on the page, without another render call.
  const value = { chatId: chat.id, fromUserId: uuidFromString(client.selfId) };
  const request = create(InviteSchema, { kind: { case: "chatJoinRequest", value } });
  client.stores.invites.setKey("request", request);
  const button = await screen.findByRole("button", { name: "Join request sent" });
  expect(button).toHaveProperty("disabled", true);
});

// An answer with a chatId means the user is in and the chat opens; one with only pending means
// waiting, so just onDone is called. What opens is the chat of the card, whatever id the answer
// holds.
test.each([
  [{ chatId: "of the answer", pending: null }, true],
  [{ chatId: null, pending: {} }, false],
])("an invitation is used whatever the chat asks for: %o", async (answer, isIn) => {
  client.invites.useChatLink.mockResolvedValue(answer);
  const chat = show(JoinPolicy.REQUEST, { secret: "s" });
  expect(screen.queryByText("Add a message")).toBeNull();
  await press("Request to join");
  expect(client.invites.useChatLink.mock.calls).toEqual([["s"]]);
  expect([isOpen(chat), onDone.mock.calls.length]).toEqual([isIn, 1]);
});

test("nobody gets into a closed chat by a button, and members just open it", async () => {
  show(JoinPolicy.INVITE_ONLY, { secret: "s" });
  expect(screen.getByRole("button", { name: "Invite only" })).toHaveProperty("disabled", true);
  // The first card is still on the page, but its button reads "Invite only", so "Open" finds just
  // this one.
  const own = show(JoinPolicy.INVITE_ONLY, { isMember: true });
  await press("Open");
  expect(isOpen(own)).toBe(true);
});

test("who is in already sees the chat, who is refused hears why and can try again", async () => {
  // Both refusals have the same code and message, so only the kind in the detail can tell them
  // apart.
  const refusal = (kind: "alreadyParticipant" | "banned") => {
    const detail = { case: "chat", value: { kind: { case: kind, value: {} } } } as const;
    return new UlmeraError(9, "refused", create(DomainErrorSchema, { detail }));
  };
  const error = vi.spyOn(toast, "error");
  const chat = show(JoinPolicy.OPEN);
  client.chats.join.mockRejectedValueOnce(refusal("banned"));
  await press("Join");
  expect(error.mock.calls).toEqual([["You're banned from this chat"]]);
  expect([isOpen(chat), onDone.mock.calls.length]).toEqual([false, 0]);
  // Being in already counts as success: the chat opens, onDone is called, and the count of errors
  // stays at the 1 from the ban.
  client.chats.join.mockRejectedValueOnce(refusal("alreadyParticipant"));
  await press("Join");
  expect([isOpen(chat), onDone.mock.calls.length, error.mock.calls.length]).toEqual([true, 1, 1]);
});
