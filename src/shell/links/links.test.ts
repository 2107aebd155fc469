/*
 * Checks where links, handles, people and notifications lead, by running the real navigation code
 * against a `TestClient` and reading the stores it changes: the selected chat, the peeks, the
 * right panel and the jump request. Answers of the server are mocked per test. Time is faked, so
 * retries and deadlines are stepped through exactly. Creating another `TestClient` within a test
 * stands for a change of user.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { type Chat, ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { UlmeraError } from "@/wire/ulmera-error";
import { jumpRequest } from "../navigation/jump-request";
import { navigationState, openForumTopics } from "../navigation/navigation-state";
import { chatPeek, userPeek } from "../navigation/peeks";
import { rightPanel } from "../navigation/right-panel";
import { openHub, selectChat } from "../navigation/select-chat";
import { idOf, makeChat, makeUser, TestClient } from "../testing/test-client";
import { joinErrorKey } from "./join-errors";
import { cachedLinkPreview, previewInviteLink } from "./link-previews";
import { openParsedLink } from "./open-link";
import { openUser, requestDirectChat } from "./open-user";
import { openRouteTarget } from "./route-target";
import { runPathLink } from "./run-path-link";

let client: TestClient;
beforeEach(() => {
  // The pauses between retries and the wait for a late chat run on timers, which the tests move by
  // hand.
  vi.useFakeTimers();
  client = new TestClient();
  // The navigation stores belong to their modules and outlive a test, so each one starts from the
  // hub with no chat selected.
  openHub();
});
afterEach(() => void vi.useRealTimers());

const selectedId = () => navigationState.get().selectedChatId;
const timelineOf = (chatId: string) =>
  uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";

/**
 * Wraps a detail in the error type that the link code sorts by scope and kind, so tests can name a
 * refusal by its case alone.
 */
const domainError = (detail: MessageInitShape<typeof DomainErrorSchema>["detail"]) =>
  new UlmeraError(5, "refused", create(DomainErrorSchema, { detail }));
const inviteError = (kind: "expired" | "exhausted") =>
  domainError({ case: "invite", value: { kind: { case: kind, value: {} } } });

test("a person opens as the chat with him, else as a preview", () => {
  const boris = makeUser({ handle: "boris_k" });
  const relation = create(UserRelationSchema, { canDm: true });
  // With neither a chat nor a relation and user to draw a preview from, there is nothing to open.
  expect(openUser(idOf(boris))).toBe("failed");
  expect(openUser(idOf(boris), relation, boris)).toBe("navigated");
  expect(userPeek.get()).toEqual({ user: boris, relation });

  // A direct chat between the two now exists, so the same person leads to it without a preview,
  // and the peek from before has to go.
  const chatId = client.addChat({
    kind: ChatKind.DIRECT,
    dmUserAId: uuidFromString(client.selfId),
    dmUserBId: boris.id,
  });
  openUser(idOf(boris));
  expect([selectedId(), userPeek.get()]).toEqual([chatId, null]);

  const savedId = client.addChat({ kind: ChatKind.SAVED });
  // The user's own id leads to the saved messages, not to a preview of oneself.
  openUser(client.selfId);
  expect(selectedId()).toBe(savedId);
});

test("a chat with a person opens, or is asked for", async () => {
  const boris = idOf(makeUser());
  // Each answer serves one call only, so every request below has to bring its own.
  const ask = (answer: object) => {
    client.invites.requestDm.mockResolvedValueOnce(answer);
    return requestDirectChat(boris, "Boris");
  };
  // An answer with an invite and no chat means that the other side has to agree first, so the
  // selection must stay empty.
  expect(await ask({ chatId: null, invite: {} })).toBe("requested");
  expect(selectedId()).toBeNull();
  expect(await ask({ chatId: "new", invite: null })).toBe("navigated");
  expect(selectedId()).toBe("new");
  client.invites.requestDm.mockRejectedValueOnce(new Error("closed"));
  expect(await requestDirectChat(boris, "Boris")).toBe("failed");
});

test("a handle opens its chat, as a preview when the user isn't in it", async () => {
  const hikes = makeChat({ handle: "hikes" });
  // The handle resolves to a chat that isn't in the store yet, which is what makes it a preview.
  client.give("hikes", { case: "chat", value: hikes });
  await openParsedLink({ kind: "handle", handle: "hikes" });
  expect([selectedId(), chatPeek.get()]).toEqual([idOf(hikes), hikes]);
  // Once the store has the chat, the same link selects it again but without the peek.
  client.stores.chats.setKey(idOf(hikes), hikes);
  await openParsedLink({ kind: "handle", handle: "hikes" });
  expect([selectedId(), chatPeek.get()]).toEqual([idOf(hikes), null]);
  expect(await openParsedLink({ kind: "handle", handle: "nobody" })).toBe("failed");
  // A secret opens nothing by itself: the caller is told to show a card for it.
  expect(await openParsedLink({ kind: "secret", secret: "s" })).toBe("needs-card");
});

test("whoever signs in next doesn't get what the last one asked for", async () => {
  client.give("hikes", { case: "chat", value: makeChat() });
  const opening = openParsedLink({ kind: "handle", handle: "hikes" });
  // The user changes while the handle is still being looked up. The late answer belongs to the
  // earlier one and must not select a chat.
  new TestClient();
  expect([await opening, selectedId()]).toEqual(["failed", null]);
});

// Follows the cache through its three cases: a fault is retried, an answer is kept, and a
// permanent error is kept as well. "exhausted" counts as a fault that may pass, "expired" doesn't.
test("a link in many messages is asked for once, again after a fault, never when it is dead", async () => {
  const answer = { kind: { case: "chat" } };
  client.invites.previewLink
    .mockRejectedValueOnce(new Error("line lost"))
    .mockRejectedValueOnce(inviteError("exhausted"))
    .mockResolvedValue(answer);
  // Two callers ask before any answer is there and have to share one run; the call counts below
  // would double otherwise.
  const both = Promise.all([previewInviteLink("a"), previewInviteLink("a")]);
  // The pause grows with the attempt: the second call comes after 1000 ms, the third 2000 ms
  // later.
  await vi.advanceTimersByTimeAsync(1000);
  expect(client.invites.previewLink).toHaveBeenCalledTimes(2);
  // One millisecond short of the second pause, there must be no third call yet.
  await vi.advanceTimersByTimeAsync(1999);
  expect(client.invites.previewLink).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(await both).toEqual([answer, answer]);
  expect(cachedLinkPreview("secret", "a")).toEqual({ value: answer });

  const error = inviteError("expired");
  client.invites.previewLink.mockRejectedValue(error);
  await expect(previewInviteLink("b")).rejects.toBe(error);
  await expect(previewInviteLink("b")).rejects.toBe(error);
  // Three calls for "a" and one for "b": the first refusal of "b" was final, and the second
  // request got the same error from the cache.
  expect(client.invites.previewLink).toHaveBeenCalledTimes(4);
  expect(cachedLinkPreview("secret", "b")).toEqual({ error });
  // The cache hangs on the client, so the next user finds nothing of what the last one asked.
  new TestClient();
  expect(cachedLinkPreview("secret", "a")).toBeNull();
});

/**
 * The refusal carries the policy of the chat, which `joinErrorKey` looks at before scope and kind.
 */
const restricted = (policy: JoinPolicy) =>
  domainError({
    case: "invite",
    value: { kind: { case: "joinPolicyRestricted", value: { policy } } },
  });
// The last row has no domain detail and no known reason, so it ends at the general text.
test.each([
  ["reasons.requestOnly", restricted(JoinPolicy.REQUEST)],
  ["reasons.inviteOnly", restricted(JoinPolicy.INVITE_ONLY)],
  ["reasons.exhausted", inviteError("exhausted")],
  ["reasons.banned", domainError({ case: "chat", value: { kind: { case: "banned", value: {} } } })],
  ["reasons.invalid", domainError({ case: "notFound", value: {} })],
  ["joinFailed", new Error("line lost")],
])("the text %s says why joining failed", (key, error) => {
  expect(joinErrorKey(error)).toBe(`ulmera.left.joinLink.${key}`);
});

test("a notification about a message leads to where the message stands", async () => {
  const callId = randomUuid();
  const chatId = client.addChat({ callId: uuidFromString(callId) });
  const callTimelineId = randomUuid();
  const call = create(CallRoomSchema, { timelineId: uuidFromString(callTimelineId) });
  client.stores.calls.setKey(callId, call);
  // Message 3 stands by itself, and message 4 belongs to the thread that starts at 3.
  client.timeline.loadHistory.mockImplementation(async (timelineId) =>
    client.addMessages(timelineId, { 3: undefined, 4: 3n }),
  );

  const target = { kind: "message", chatId } as const;
  await openRouteTarget({ ...target, msgId: 3n });
  expect(jumpRequest.get()).toMatchObject({ msgId: 3n, timelineId: timelineOf(chatId) });
  expect(rightPanel.get()).toBeNull();
  // An answer in a thread isn't jumped to in the chat's own timeline: the jump goes to its root,
  // and the thread opens beside it.
  await openRouteTarget({ ...target, msgId: 4n });
  expect(jumpRequest.get()).toMatchObject({ msgId: 3n, timelineId: timelineOf(chatId) });
  expect(rightPanel.get()).toEqual({ kind: "thread", chatId, rootMsgId: 3n });
  // Both messages came with the first load, so the second target needs no further one.
  expect(client.timeline.loadHistory).toHaveBeenCalledTimes(1);
  // A timeline other than the chat's own, here that of its call, opens the call's chat in the
  // panel and is the one jumped in.
  await openRouteTarget({ ...target, msgId: 9n, timelineId: callTimelineId });
  expect(jumpRequest.get()).toMatchObject({ msgId: 9n, timelineId: callTimelineId });
  expect(rightPanel.get()).toEqual({ kind: "callChat", chatId });
});

test("a thread never opens beside another chat, where an answer would go to the wrong people", async () => {
  const [chatId, otherId] = [client.addChat({}), client.addChat({})];
  client.timeline.loadHistory.mockImplementation(async (timelineId) =>
    client.addMessages(timelineId, { 3: undefined, 4: 3n }),
  );
  const opening = openRouteTarget({ kind: "message", chatId, msgId: 4n });
  // Lets the opening get as far as selecting the chat, while the message's history is still on its
  // way.
  await Promise.resolve();
  expect(selectedId()).toBe(chatId);
  // The user moves on before the history is there. When it comes, the opening must neither take
  // the selection back nor put its thread beside the other chat.
  selectChat(otherId);
  await opening;
  expect([selectedId(), rightPanel.get()]).toEqual([otherId, null]);
});

test("a chat that is still on its way is opened when it comes, within 15 seconds", async () => {
  const late = makeChat();
  const never = makeChat();
  const openings = [late, never].map((chat: Chat) =>
    openRouteTarget({ kind: "chat", chatId: idOf(chat) }),
  );
  // Both openings began at the same moment, so this wait counts for either of them.
  await vi.advanceTimersByTimeAsync(3000);
  client.stores.chats.setKey(idOf(late), late);
  await openings[0];
  expect(selectedId()).toBe(idOf(late));
  // Makes 15 seconds in all. The second chat arrives only after the limit, and the selection has
  // to stay with the first.
  await vi.advanceTimersByTimeAsync(12_000);
  client.stores.chats.setKey(idOf(never), never);
  await openings[1];
  expect(selectedId()).toBe(idOf(late));
});

test("a forum shows its topics, and goes on showing them beside one of its own", async () => {
  const forumId = client.addChat({ kind: ChatKind.FORUM });
  const topicId = client.addChat({ kind: ChatKind.TOPIC, parentChatId: uuidFromString(forumId) });
  const elsewhereId = client.addChat();
  const listAfter = async (chatId: string) => {
    await openRouteTarget({ kind: "chat", chatId });
    const { forumId: shownForumId } = navigationState.get();
    return [selectedId(), shownForumId];
  };
  // A forum has no messages of its own to select: only its list of topics is shown. A topic keeps
  // that list, and a chat from elsewhere closes it.
  expect(await listAfter(forumId)).toEqual([null, forumId]);
  expect(await listAfter(topicId)).toEqual([topicId, forumId]);
  expect(await listAfter(elsewhereId)).toEqual([elsewhereId, null]);
});

test("path links lead into chats and to other places", async () => {
  const team = makeChat({ handle: "team" });
  const chatId = idOf(team);
  client.stores.chats.setKey(chatId, team);
  client.give("team", { case: "chat", value: team });
  client.give("boris_k", { case: "user", value: makeUser({ handle: "boris_k" }) });
  // Starts from an open forum, so that the search and folder links at the end have to bring back
  // the list of chats.
  openForumTopics("forum");
  // The elements are evaluated in order, so the panel is read only after the link has been
  // followed.
  const led = async (link: string) => [await runPathLink(link), rightPanel.get()];

  expect(await led("chat/@team/events")).toEqual([true, { kind: "info", chatId, tab: "events" }]);
  expect(await led("chat/team/pinned")).toEqual([true, { kind: "pinned", chatId }]);
  // A jump to a message leaves the panel that the link before it opened.
  expect(await led("chat/@team/msg/123")).toMatchObject([true, { kind: "pinned" }]);
  expect(jumpRequest.get()).toMatchObject({ msgId: 123n });
  // Empties the selection, so that the check after the failing links shows that none of them
  // opened anything.
  selectChat(null);
  // The handle belongs to a person, and a path into a chat's panel has to refuse it.
  expect(await runPathLink("chat/boris_k/pinned")).toBe(false);
  expect(await runPathLink("user/nobody")).toBe(false);
  expect(await runPathLink("settings/other-page")).toBe(false);
  expect([selectedId(), userPeek.get()]).toEqual([null, null]);
  // `%E0` alone is no valid percent-encoding, which `decodeURIComponent` would throw at. The
  // search takes the text as it stands.
  await runPathLink("search/%E0");
  await runPathLink("folder/archive");
  expect(navigationState.get()).toMatchObject({
    content: "chats",
    searchQuery: "%E0",
    activeFolderId: "archive",
  });
  // Without a signed-in client, a path link reports that it led nowhere.
  clientAtom.set(null);
  expect(await runPathLink("me")).toBe(false);
});
