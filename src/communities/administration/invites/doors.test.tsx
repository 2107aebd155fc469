// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatBanSchema, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { ListBansResponseSchema } from "@proto/ulmera/v1/rpc/chat_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { AddMembersDialog } from "../members/AddMembersDialog";
import { BansPage } from "./BansPage";
import { InviteLinksPage } from "./InviteLinksPage";
import { JoinRequestsPage } from "./JoinRequestsPage";

/**
 * Two people and a bot, as the dialog for adding members treats bots in another way.
 */
const [oleg, vera, lamp] = [
  makeUser({ displayName: "Oleg" }),
  makeUser({ displayName: "Vera" }),
  makeUser({ displayName: "Lamp", kind: UserKind.BOT }),
];
const people = [oleg, vera, lamp];

let client: TestClient;
// Each test gets its own client, so neither stored rows nor recorded calls pass from one to the
// next.
beforeEach(() => {
  client = new TestClient();
  // Lists draw only what has a place on the screen.
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(500);
  for (const user of people) client.stores.users.setKey(idOf(user), user);
});
// The pages are unmounted first, while there still is a client for them.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  clientAtom.set(null);
});

const show = (page: ReactNode) =>
  render(
    <TooltipProvider>
      <ConfirmProvider>{page}</ConfirmProvider>
    </TooltipProvider>,
  );
/**
 * Owned by the user of the client, which gives them the rights that the pages ask for. A chat
 * added without an owner lacks them, as the first test shows.
 */
const ownChat = () =>
  client.addChat({ kind: ChatKind.GROUP, ownerUserId: uuidFromString(client.selfId) });
/**
 * Clicks the button of that name; index chooses the row when several have it. The async act lets
 * the promises that the click sets off go on before the test does. A button that isn't there
 * raises no error here, so what follows has to show that the click had an effect.
 */
const press = (name: string, index = 0) =>
  act(async () => {
    const button = screen.getAllByRole("button", { name })[index];
    if (button) fireEvent.click(button);
  });

/** An operation that goes on when the test says so. */
function waiting<Answer>() {
  // Placeholders until the next statement: a promise runs its executor at once, so both are
  // replaced before anything is returned.
  let end = { resolve: (_: Answer) => {}, reject: (_: Error) => {} };
  const promise = new Promise<Answer>((resolve, reject) => {
    end = { resolve, reject };
  });
  return {
    promise,
    // Settles inside act, so that the page has drawn the outcome when the test looks at it.
    succeed: (answer: Answer) => act(async () => end.resolve(answer)),
    fail: () => act(async () => end.reject(new Error("line lost"))),
  };
}

test("who may not see the doors is told why, and asks for nothing", () => {
  const chatId = client.addChat({ kind: ChatKind.GROUP });
  show(
    <>
      <BansPage chatId={chatId} />
      <InviteLinksPage chatId={chatId} />
      <JoinRequestsPage chatId={chatId} />
    </>,
  );
  // Found in the order of the pages above: bans, links, requests.
  const reasons = screen.getAllByText(/^You need the/).map(({ textContent }) => textContent);
  const invites = "You need the “Manage invites” permission";
  expect(reasons).toEqual(["You need the “Ban” permission", invites, invites]);
  // The page of bans must not ask the server for a list that its user may not see.
  expect(client.chats.listBans).not.toHaveBeenCalled();
});

test("the list of bans follows what others do, and nobody is said to be banned before it's known", async () => {
  const chatId = ownChat();
  const loads = [waiting<object>(), waiting<object>()] as const;
  // The first call of listBans gets the first promise, the second call the second.
  for (const { promise } of loads) client.chats.listBans.mockReturnValueOnce(promise);
  show(<BansPage chatId={chatId} />);
  // Nothing is answered yet: an unknown list must not look like an empty one.
  expect(screen.queryByText("No banned members")).toBeNull();
  // Stands for a change made by somebody else. The page listens to this key and begins its second
  // load.
  act(() => client.stores.participants.setKey(chatId, []));
  const bans = [create(ChatBanSchema, { userId: vera.id })];
  await loads[1].succeed(create(ListBansResponseSchema, { bans }));
  // The first question is answered last.
  await loads[0].succeed(create(ListBansResponseSchema));
  // The late, empty answer to the first load was dropped. Had it counted, Vera would be gone.
  expect(screen.getByText("Vera")).toBeTruthy();
  // What the load after the unban is given.
  client.chats.listBans.mockResolvedValue(create(ListBansResponseSchema));
  await press("Unban");
  expect(client.chats.unban.mock.calls).toEqual([[chatId, idOf(vera)]]);
  expect(screen.getByText("No banned members")).toBeTruthy();
});

test("requests are answered one at a time, and turned down only after a question", async () => {
  const chatId = ownChat();
  const [first, second] = [oleg, vera].map((user) => {
    const value = { chatId: uuidFromString(chatId), fromUserId: user.id };
    const id = randomUuid();
    const request = { id: uuidFromString(id), kind: { case: "chatJoinRequest", value } } as const;
    client.stores.invites.setKey(id, create(InviteSchema, request));
    return id;
  });
  const answer = waiting<string | null>();
  // Keeps the first answer under way until the test ends it.
  client.invites.accept.mockReturnValueOnce(answer.promise);
  show(<JoinRequestsPage chatId={chatId} />);
  await press("Accept", 0);
  // Neither this click nor the next may do anything while the first request is being answered.
  await press("Accept", 1);
  await press("Decline", 1);
  expect(client.invites.accept.mock.calls).toEqual([[first]]);
  expect(screen.queryByRole("dialog")).toBeNull();
  // A failure has to free the page as well, else the next click would open no question.
  await answer.fail();
  await press("Decline", 1);
  await press("Cancel");
  // Cancelling the question sends nothing.
  expect(client.invites.decline).not.toHaveBeenCalled();
  await press("Decline", 1);
  await press("Reject");
  expect(client.invites.decline.mock.calls).toEqual([[second]]);
});

test("people are invited one after another, bots come at once, and a failure keeps the choice", async () => {
  const chatId = ownChat();
  const asked: string[] = [];
  const note = (what: string) => async () => void asked.push(what);
  client.users.search.mockResolvedValue({ hits: people.map((user) => ({ user })) });
  client.invites.inviteUser.mockImplementation(note("invited"));
  client.bots.addToChat.mockImplementation(note("added"));
  const answer = waiting<void>();
  // Holds for the first invitation only, which isn't written down. Later ones use the
  // implementation above.
  client.invites.inviteUser.mockReturnValueOnce(answer.promise);
  let isOpen = true;
  // The dialog is drawn with open fixed, so this only records whether it asked to be closed.
  const change = (open: boolean) => {
    isOpen = open;
  };
  show(<AddMembersDialog open onOpenChange={change} chatId={chatId} existingMemberIds={[]} />);
  for (const name of ["Oleg", "Lamp", "Vera"]) {
    // The search finds all three whatever is typed, so the option has to be picked by its name.
    fireEvent.change(screen.getByRole("combobox"), { target: { value: name } });
    fireEvent.click(await screen.findByRole("option", { name: new RegExp(name) }));
  }
  await press("Invite 3");
  // Oleg's invitation still waits, so Lamp, who is next, must not have been added.
  expect(asked).toEqual([]);
  await answer.fail();
  // The failure ended the round: nobody after Oleg was asked, and the dialog stays.
  expect([asked, isOpen]).toEqual([[], true]);
  await press("Invite 3");
  // The second round begins with Oleg again and keeps the order in which they were chosen.
  expect([asked, isOpen]).toEqual([["invited", "added", "invited"], false]);
});
