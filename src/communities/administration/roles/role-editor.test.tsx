// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  ChatKind,
  ChatParticipantSchema,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { historyLayers } from "@/ui/history/history-layers";
import { RolesPage } from "./RolesPage";

// The tree is unmounted first, while the client and the stubbed observer that it uses are still
// there.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  clientAtom.set(null);
});

// The user edits name and one right, somebody else changes the same role meanwhile, and the save
// must carry both sets of changes.
test("a new name doesn't give back what somebody else has just taken from the role", async () => {
  const client = new TestClient();
  const chatId = client.addChat({
    kind: ChatKind.GROUP,
    ownerUserId: uuidFromString(client.selfId),
  });
  const { BAN, KICK, MANAGE_TOPICS, PIN_MESSAGES } = ChatPermission;
  const id = uuidFromString(randomUuid());
  // Replaces the chat's whole list with one role. The id stays the same, so the open editor finds
  // its role again.
  const store = (fields: MessageInitShape<typeof ChatRoleSchema>) =>
    client.stores.chatRoles.setKey(chatId, [create(ChatRoleSchema, { id, ...fields })]);
  // MANAGE_TOPICS has no switch here, as the chat is no forum. It must outlast the save all the
  // same.
  store({ name: "Guard", permissions: [KICK, BAN, MANAGE_TOPICS] });
  render(<RolesPage chatId={chatId} isForum={false} />, { wrapper: TooltipProvider });
  fireEvent.click(screen.getByRole("button", { name: "Edit role" }));
  fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Keeper" } });
  fireEvent.click(screen.getByRole("switch", { name: "Pin messages" }));
  // Somebody else takes BAN and picks a colour, neither of which the user has touched.
  store({ name: "Guard", permissions: [KICK, MANAGE_TOPICS], color: 3 });
  // The card counts the stored rights, KICK and MANAGE_TOPICS, without the unsaved third. Seeing 2
  // proves that the change has arrived before the save.
  await screen.findByText("2 permissions");
  await act(async () => fireEvent.click(screen.getByRole("button", { name: "Save" })));
  const roleId = uuidToString(id);
  // The order matters to toEqual: first what the role kept, then what was switched on.
  const permissions = [KICK, MANAGE_TOPICS, PIN_MESSAGES];
  expect(client.chats.upsertRole.mock.calls).toEqual([
    [chatId, { roleId, name: "Keeper", color: 3, mentionable: false, permissions }],
  ]);
});

test("what a role was to become waits while its maker looks elsewhere, until it is saved", async () => {
  const client = new TestClient();
  const ownerUserId = uuidFromString(client.selfId);
  const chatId = client.addChat({ kind: ChatKind.GROUP, ownerUserId });
  // Unmounts and renders anew, so React state is lost and whatever shows again was set aside.
  const openEditor = () => {
    cleanup();
    render(<RolesPage chatId={chatId} isForum={false} />, { wrapper: TooltipProvider });
    fireEvent.click(screen.getByRole("button", { name: "Create role" }));
  };
  const name = () => screen.getByLabelText<HTMLInputElement>("Name");
  const pins = () =>
    screen.getByRole("switch", { name: "Pin messages" }).getAttribute("aria-checked");
  openEditor();
  fireEvent.change(name(), { target: { value: "Keeper" } });
  fireEvent.click(screen.getByRole("switch", { name: "Pin messages" }));
  // Called while the editor is still mounted and holds the choices.
  act(historyLayers.leadElsewhere);
  openEditor();
  expect([name().value, pins()]).toEqual(["Keeper", "true"]);
  // Awaited, so that the save is through and the drafts are forgotten before the editor opens
  // again.
  await act(async () => fireEvent.click(screen.getByRole("button", { name: "Save" })));
  openEditor();
  expect([name().value, pins()]).toEqual(["", "false"]);
});

test("all who hold a role can be reached, though only those are drawn who are looked at", () => {
  // Replaced by each new observer. It has to be called by this name at the time, not copied, or it
  // would reach an old one.
  let look = () => {};
  // Nothing is laid out in this environment, so the test itself says when the watched element
  // comes into view.
  const observers = class {
    constructor(tell: (entries: object[]) => void) {
      look = () => act(() => tell([{ isIntersecting: true }]));
    }
    observe() {}
    disconnect() {}
  };
  vi.stubGlobal("IntersectionObserver", observers);
  const client = new TestClient();
  const chatId = client.addChat({ kind: ChatKind.GROUP });
  const role = create(ChatRoleSchema, { id: uuidFromString(randomUuid()), name: "Guard" });
  client.stores.chatRoles.setKey(chatId, [role]);
  // Replaces all participants with new ones, every one of whom holds the role.
  const hold = (count: number) =>
    client.stores.participants.setKey(
      chatId,
      Array.from({ length: count }, () =>
        create(ChatParticipantSchema, {
          userId: uuidFromString(randomUuid()),
          roleIds: role.id ? [role.id] : [],
        }),
      ),
    );
  // Less one for the card, which is a list item too.
  const drawn = () => screen.getAllByRole("listitem").length - 1;
  // Up to 30 are drawn at once, without waiting for the observer.
  hold(5);
  render(<RolesPage chatId={chatId} isForum={false} />, { wrapper: TooltipProvider });
  expect(drawn()).toBe(5);
  // A card that has drawn a few would keep its count of 30 when many join, so the long list needs
  // a fresh one.
  cleanup();
  hold(70);
  render(<RolesPage chatId={chatId} isForum={false} />, { wrapper: TooltipProvider });
  expect(drawn()).toBe(0);
  // Each look adds 30 to the count: 30, 60, then 90, of which the 70 holders are all that can be
  // drawn.
  for (const count of [30, 60, 70]) {
    look();
    expect(drawn()).toBe(count);
  }
});
