// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import {
  ChatKind,
  ChatParticipantSchema,
  ChatPermission,
  ChatRoleSchema,
  JoinPolicy,
} from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { ListParticipantsResponseSchema } from "@proto/ulmera/v1/rpc/chat_pb";
import { CheckHandleResponseSchema, HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Phone } from "lucide-react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import type { TextKey } from "@/i18n/keys";
import { dayMs } from "@/lib/durations";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { addChatSettingsPage } from "@/shell/chat-settings-pages";
import { changeNavigation, startOfNavigation } from "@/shell/navigation/navigation-state";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { SyncPhase } from "@/wire/phases";
import { followCommunities } from "./follow-communities";
import { PeerGeneralPage } from "./general/PeerGeneralPage";
import { daysLeft, linkLimits } from "./invites/link-limits";
import { MemberRolesDialog } from "./members/MemberRolesDialog";
import { PeerSettingsDialog } from "./PeerSettingsDialog";
import { listPages } from "./pages";
import {
  allowForwards,
  allowKind,
  type ContentPolicy,
  PolicySender,
} from "./policies/content-policy";

let client: TestClient;
// A new client for each test keeps the stored chats and the recorded calls of one out of the next.
beforeEach(() => {
  client = new TestClient();
});
// The page is unmounted before the client is taken away, because unmounting can still store a
// field. Real timers come back here even when a test with fake ones fails halfway.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  clientAtom.set(null);
});

/** Opens the first page of a group of the user's own. */
function showGeneral(fields: object = {}) {
  // `fields` is spread last, so a test can replace the kind or the title as well as add a handle.
  const ownerUserId = uuidFromString(client.selfId);
  const chatId = client.addChat({ kind: ChatKind.GROUP, title: "Hikes", ownerUserId, ...fields });
  render(<PeerGeneralPage chatId={chatId} />, { wrapper: TooltipProvider });
  // Plays a change that arrives from elsewhere: it puts a new row into the store without calling
  // `chats.update`, and `act` lets the page draw it before the test goes on.
  const change = (changed: object) =>
    act(() => {
      const chat = client.stores.chats.get(chatId);
      if (chat) client.stores.chats.setKey(chatId, { ...chat, ...changed });
    });
  return { chatId, change };
}

const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
/**
 * Focus comes before the change, as with a real user. Leaving the field is a separate step, so a
 * test can let things happen in between.
 */
const write = (name: string, value: string) => {
  fireEvent.focus(field(name));
  fireEvent.change(field(name), { target: { value } });
};
/**
 * The asynchronous `act` lets promises started by the blur settle before the test looks at the
 * result.
 */
const leave = (name: string) => act(async () => fireEvent.blur(field(name)));

test("a field keeps what is being typed while another one is stored", async () => {
  const { chatId, change } = showGeneral();
  write("Title", "  Long hikes ");
  await leave("Title");
  write("Description", "Every Sun");
  // The stored title arrives while the description is half typed. The title shows it without the
  // outer spaces, and "Every Sun" must survive the redraw.
  change({ title: "Long hikes" });
  expect([field("Title").value, field("Description").value]).toEqual(["Long hikes", "Every Sun"]);
  // A title of nothing but blanks isn't sent: the field returns to "Long hikes", and the first
  // update remains the only one.
  write("Title", " ");
  await leave("Title");
  expect(field("Title").value).toBe("Long hikes");
  expect(client.chats.update.mock.calls).toEqual([[chatId, { title: "Long hikes" }]]);
});

test("a field is left at Enter, and by closing the page", async () => {
  const { chatId } = showGeneral();
  // `fireEvent.focus` only sends an event. This makes the field the active element, which it must
  // be for a `blur()` on it to have an effect.
  field("Title").focus();
  write("Title", "Long hikes");
  await act(async () => fireEvent.keyDown(field("Title"), { key: "Enter" }));
  write("Description", "Every Sunday");
  // Unmounts the page with the description still unsaved, which has to store it. No blur is fired
  // by the test.
  cleanup();
  expect(client.chats.update.mock.calls).toEqual([
    [chatId, { title: "Long hikes" }],
    [chatId, { about: "Every Sunday" }],
  ]);
});

test("whoever only looks at a field doesn't undo what others wrote meanwhile", async () => {
  const { change } = showGeneral();
  fireEvent.focus(field("Title"));
  // The title changes while the field has the focus but nothing was typed. Leaving must neither
  // send the old "Hikes" nor go on showing it.
  change({ title: "Walks" });
  await leave("Title");
  expect(field("Title").value).toBe("Walks");
  expect(client.chats.update).not.toHaveBeenCalled();
});

test("a topic without a colour can be given the first one", () => {
  const ownerUserId = uuidFromString(client.selfId);
  const forumId = client.addChat({ kind: ChatKind.FORUM, ownerUserId });
  const { chatId } = showGeneral({ kind: ChatKind.TOPIC, parentChatId: uuidFromString(forumId) });
  // No colour may look chosen while the topic has none; otherwise a click on the first one could
  // pass for no change.
  expect(screen.queryByRole("button", { pressed: true })).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: /#6fb9f0/ }));
  expect(client.chats.update.mock.calls).toEqual([[chatId, { iconColor: 0x6fb9f0 }]]);
});

test("an address waits for its verdict, but not once somebody types on", async () => {
  // The wait for the verdict runs on timers, so the test moves the clock itself instead of really
  // waiting.
  vi.useFakeTimers();
  const { chatId } = showGeneral({ handle: "hikes" });
  // The verdict is favourable throughout, so an address that isn't stored was held back by the
  // return to the field, not by a refusal.
  client.users.checkHandle.mockResolvedValue(
    create(CheckHandleResponseSchema, { verdict: HandleAvailability.AVAILABLE }),
  );
  // The asynchronous variant also lets promises settle between timers, which the answer of
  // `checkHandle` needs.
  const pause = () => act(() => vi.advanceTimersByTimeAsync(500));
  const name = "Public address";
  write(name, "@long");
  await leave(name);
  // Coming back before the verdict cancels the storing of "long": the pause passes and nothing is
  // sent. Only the second address, left for good, is stored.
  fireEvent.focus(field(name));
  await pause();
  expect(client.chats.update).not.toHaveBeenCalled();
  write(name, "long_hikes");
  await leave(name);
  await pause();
  expect(client.chats.update.mock.calls).toEqual([[chatId, { handle: "long_hikes" }]]);
});

test("changes of the policy build on those before, however late these are stored", async () => {
  const { PHOTO, POLL, FILE } = ContentKind;
  let stored: ContentPolicy = { forbidden: [PHOTO, POLL], forbidForwardsOut: false };
  const send = vi.fn(async (_policy: ContentPolicy) => {});
  const sender = new PolicySender(() => stored, send);
  // Plays a policy arriving in the store: the value changes first, then `confirm` tells the sender
  // to look at it.
  const store = (policy: ContentPolicy | undefined) => {
    if (policy) stored = policy;
    sender.confirm();
  };
  // Both changes are made before anything is stored, so the second must contain the first: PHOTO
  // is allowed in both calls, and forwards are forbidden in the second.
  await Promise.all([sender.change(allowKind(PHOTO, true)), sender.change(allowForwards(false))]);
  // Stores only the first of the two policies. The second is still on its way, and later changes
  // must keep its ban on forwards.
  store(send.mock.calls[0]?.[0]);
  send.mockRejectedValueOnce(new Error("line lost"));
  await expect(sender.change(allowKind(POLL, true))).rejects.toThrow("line lost");
  // The failed change is dropped, not carried along: it had sent an empty list, and now POLL is
  // back beside FILE.
  await sender.change(allowKind(FILE, false));
  store(send.mock.calls[3]?.[0]);
  // Somebody else's.
  store({ forbidden: [], forbidForwardsOut: false });
  // The fourth policy has been stored, so nothing of the sender's own is pending. This change
  // builds on the other person's policy, and POLL and FILE don't return.
  await sender.change(allowForwards(false));
  expect(send.mock.calls.map(([policy]) => policy)).toEqual([
    { forbidden: [POLL], forbidForwardsOut: false },
    { forbidden: [POLL], forbidForwardsOut: true },
    { forbidden: [], forbidForwardsOut: true },
    { forbidden: [POLL, FILE], forbidForwardsOut: true },
    { forbidden: [], forbidForwardsOut: true },
  ]);
});

const { GROUP, FORUM, TOPIC } = ChatKind;
const { MANAGE_INVITES, MANAGE_TOPICS } = ChatPermission;
/**
 * The pages that stand together in the expected lists of a group and a forum; a topic has none of
 * them.
 */
const people = "access members roles invites";

// The first two rows differ only in the right to manage invites: a waiting request alone doesn't
// bring the page of requests. Likewise the last two show that deleting a topic takes a right.
test.each([
  ["a member of a group", GROUP, [], false, 1, `general content events ${people} bans`],
  [
    "who lets people in",
    GROUP,
    [MANAGE_INVITES],
    false,
    1,
    `general content events ${people} requests bans`,
  ],
  [
    "the owner of a forum",
    FORUM,
    [],
    true,
    0,
    `general content topics events ${people} bans transfer delete`,
  ],
  ["who manages topics", TOPIC, [MANAGE_TOPICS], false, 0, "general content events delete"],
  ["a reader of a topic", TOPIC, [], false, 0, "general content events"],
] as const)("%s sees these pages", (_, kind, rights, isOwner, requestCount, pages) => {
  // `as const` makes each list a tuple of its own literals, whose `includes` wouldn't accept just
  // any permission; the wider type does.
  const held: readonly ChatPermission[] = rights;
  // An owner can do everything, which is why the forum's row lists no rights.
  const permissions = { isOwner, can: (right: ChatPermission) => isOwner || held.includes(right) };
  const chat = { kind, joinPolicy: JoinPolicy.OPEN };
  const groups = listPages({ chat, permissions, requestCount });
  expect(groups.flatMap(({ items }) => items.map(({ id }) => id)).join(" ")).toBe(pages);
});

/**
 * Draws the id it was given, so the test can tell that the page got the right chat.
 */
const BroughtPage = ({ chatId }: { chatId: string }) => <p>{`Page of ${chatId}`}</p>;

test("pages that others bring stand before the events, in their order, where they want to", async () => {
  const page = (id: string, label: TextKey) =>
    addChatSettingsPage({
      id,
      label,
      icon: Phone,
      // Listed only for a chat with a call, which the first chat below has and the second hasn't.
      isListed: ({ callId }) => callId !== undefined,
      Page: BroughtPage,
    });
  // The call is registered first but expected after the soundboard, so the order of registering
  // isn't what decides. Each registration gives back a function that ends it.
  const stops = [
    page("call", "ulmera.settings.chat.nav.call"),
    page("soundboard", "ulmera.settings.chat.nav.soundboard"),
  ];
  const chatId = client.addChat({ kind: GROUP, callId: uuidFromString(randomUuid()) });
  const show = (id: string) => (
    <TooltipProvider>
      <PeerSettingsDialog chatId={id} open onOpenChange={() => {}} />
    </TooltipProvider>
  );
  const { rerender } = render(show(chatId));
  const names = () => screen.getAllByRole("button").map(({ textContent }) => textContent);
  expect(names().join()).toContain("Content,Soundboard,Call,Events");
  fireEvent.click(screen.getByRole("button", { name: "Call" }));
  expect(screen.getByText(`Page of ${chatId}`)).toBeTruthy();
  // The same dialog moves on to a chat without a call while the page of the call is open; neither
  // brought page may be listed there.
  rerender(show(client.addChat({ kind: GROUP })));
  expect(names().join()).toContain("Content,Events");
  // The registered pages are shared by the whole module and would otherwise show up in later
  // tests.
  for (const stop of stops) stop();
});

test("there are no settings of a chat that the user isn't in", () => {
  const close = vi.fn();
  // The random id has no row in the store, so the dialog must ask to be closed by itself.
  render(<PeerSettingsDialog chatId={randomUuid()} open onOpenChange={close} />, {
    wrapper: TooltipProvider,
  });
  expect(close).toHaveBeenCalledWith(false);
});

test("the settings of a chat close for whoever is removed from it, and only then", async () => {
  const chatId = client.addChat({ kind: ChatKind.GROUP, title: "Hikes" });
  const close = vi.fn();
  render(<PeerSettingsDialog chatId={chatId} open onOpenChange={close} />, {
    wrapper: TooltipProvider,
  });
  const { chats, syncPhase } = client.stores;
  const chat = chats.get(chatId);
  if (!chat) throw new Error("there is no chat");
  // A new beginning empties the world for a moment.
  await act(async () => {
    // The phase changes before the chat goes, so its absence falls within the new beginning and
    // doesn't count as a removal.
    syncPhase.set(SyncPhase.Bootstrapping);
    chats.delKey(chatId);
  });
  await act(async () => {
    // The chat is back before the phase is live again; the other way round there would be a live
    // moment without it.
    chats.setKey(chatId, chat);
    syncPhase.set(SyncPhase.Live);
  });
  expect(close).not.toHaveBeenCalled();
  // The same deletion in the live phase is a real removal, and it closes the dialog exactly once.
  await act(async () => chats.delKey(chatId));
  expect(close.mock.calls).toEqual([[false]]);
});

test.each([
  ["0", "", undefined, undefined],
  ["many", "-1", undefined, undefined],
  ["1.5", "0.5", 1, dayMs],
  ["99999999999", "7", 2 ** 31 - 1, 7 * dayMs],
])("a link limited to %s uses and %s days", (uses, days, usageLimit, expiresAtMs) => {
  // With 0 as the present, the end equals the duration. Zero, a negative number, an empty text and
  // a word give no limit; 1.5 uses become 1, half a day becomes a whole one, and too many uses
  // stop at 2147483647, the largest signed 32-bit integer.
  expect(linkLimits(uses, days, 0)).toEqual({ usageLimit, expiresAtMs });
});

test("the last hour of a link is still a day", () => {
  // Days are rounded up: one hour gives 1, and a day and a millisecond give 2. An end that is now
  // or already past gives 0, not a negative number.
  expect([dayMs / 24, dayMs + 1, 0, -5].map((end) => daysLeft(end, 0))).toEqual([1, 2, 0, 0]);
});

test("a role that couldn't be given doesn't take back the next one", async () => {
  const ownerUserId = uuidFromString(client.selfId);
  const chatId = client.addChat({ kind: GROUP, ownerUserId });
  const [guide, cook] = ["Guide", "Cook"].map((name) => ({ id: randomUuid(), name }));
  if (!guide || !cook) throw new Error("no roles");
  const userId = randomUuid();
  // Replaces the chat's whole list of participants with this one member, holding exactly the given
  // roles.
  const store = (...roleIds: string[]) =>
    client.stores.participants.setKey(chatId, [
      create(ChatParticipantSchema, {
        userId: uuidFromString(userId),
        roleIds: roleIds.map(uuidFromString),
      }),
    ]);
  // The member also held a role that was deleted: the service knows it no more.
  store(randomUuid());
  const roles = [guide, cook].map(({ id, name }) =>
    create(ChatRoleSchema, { id: uuidFromString(id), name }),
  );
  client.stores.chatRoles.setKey(chatId, roles);
  render(
    <MemberRolesDialog chatId={chatId} userId={userId} memberName="Oleg" onClose={() => {}} />,
    { wrapper: TooltipProvider },
  );
  // The promise runs its function at once, so `fail` is the real `reject` before anything is
  // clicked, and the test decides when the first call fails.
  let fail = (_: Error) => {};
  const first = new Promise<void>((_, reject) => {
    fail = reject;
  });
  // The two answers are used in order: the first call stays open, and the second stores both
  // roles.
  client.chats.assignRoles.mockReturnValueOnce(first);
  client.chats.assignRoles.mockImplementationOnce(async () => store(guide.id, cook.id));
  const toggle = (name: string) => screen.getByRole("switch", { name });
  fireEvent.click(toggle("Guide"));
  await act(async () => fireEvent.click(toggle("Cook")));
  // The first call fails only after the second has succeeded. This late failure must not switch
  // "Guide" off again.
  await act(async () => fail(new Error("line lost")));
  // The last request names both roles and leaves out the deleted one that the member still held.
  expect(client.chats.assignRoles.mock.lastCall?.[2]).toEqual([guide.id, cook.id]);
  expect(["Guide", "Cook"].map((name) => toggle(name).getAttribute("aria-checked"))).toEqual([
    "true",
    "true",
  ]);
});

test("roles come for the forum of the topic in view, members for whoever is let in again", async () => {
  const forumId = client.addChat({ kind: FORUM });
  const topicId = client.addChat({ kind: TOPIC, parentChatId: uuidFromString(forumId) });
  client.chats.listParticipants.mockResolvedValue(create(ListParticipantsResponseSchema));
  const stop = followCommunities(client.asClient());
  // The topic is selected, but the roles are asked for with the id of its forum.
  changeNavigation({ selectedChatId: topicId });
  await vi.waitFor(() => expect(client.chats.show.mock.calls).toEqual([[forumId]]));
  changeNavigation({ selectedChatId: null, peerSettingsChatId: forumId });
  await vi.waitFor(() => expect(client.chats.listParticipants).toHaveBeenCalledTimes(1));
  const forum = client.stores.chats.get(forumId);
  // Removing the row and putting it back plays leaving the forum and being let in again, which
  // must load the members a second time.
  client.stores.chats.delKey(forumId);
  if (forum) client.stores.chats.setKey(forumId, forum);
  await vi.waitFor(() => expect(client.chats.listParticipants).toHaveBeenCalledTimes(2));
  stop();
  // The navigation is shared state, so it is put back for whatever runs next.
  changeNavigation(startOfNavigation);
  // As many calls to hide as to show: stopping leaves no chat shown.
  expect(client.chats.hide.mock.calls.length).toBe(client.chats.show.mock.calls.length);
});
