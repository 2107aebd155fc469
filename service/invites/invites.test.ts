/*
 * Plays whole stories of invitations, requests and links through the service's own calls, as
 * several users. One service and one clock serve all tests, so time that a test skips stays
 * skipped for the later ones; people and chats are made anew in each test. Most stories send
 * something, look at what waits for each person, end it in some way and look again. Expected
 * refusals are compared as short texts through outcomeOf.
 */
import { type Chat, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { dayMs, hourMs } from "@/lib/durations";
import { eventsDuring, makeCommunity, outcomeOf } from "../chats/test-tools";
import { idOf, idText } from "../core/ids";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
/**
 * Runs on through all tests, so no two people get the same name.
 */
let people = 0;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** People of their own for each test: their bells hold nothing else. */
const newPeople = (count: number) =>
  Promise.all(
    Array.from({ length: count }, () => service.createUser({ name: `Person ${++people}` })),
  ) as Promise<[TestUser, TestUser, TestUser]>;

const kindsOf = (events: { case?: string }[]) => events.map((event) => event.case);
const accept = (user: TestUser, invite: Invite | undefined) =>
  service.as(user).invite.acceptInvite({ inviteId: invite?.id });
const decline = (user: TestUser, invite: Invite | undefined) =>
  service.as(user).invite.declineInvite({ inviteId: invite?.id });
const useLink = async (user: TestUser, secret: string) =>
  (await service.as(user).invite.useChatLink({ secret })).outcome;
/**
 * Only links carry a secret; other kinds give an empty text, which no link test would accept as a
 * match.
 */
const secretOf = (invite: Invite | undefined) =>
  invite?.kind.value && "secret" in invite.kind.value ? invite.kind.value.secret : "";

/** What waits for a person's answer or for the answer to them, in their lists and in their bell. */
async function waitingFor(user: TestUser): Promise<string[]> {
  // An invitation between two people shows up twice for each of them, once here and once in the
  // bell. A join request gives a manager one entry, from the bell alone.
  const { myInvites } = await service.as(user).sync.getUserState({});
  const { notifications } = await service.as(user).notification.listNotifications({});
  return [
    ...myInvites.map(({ id }) => idText(id)),
    ...notifications.flatMap(({ kind, invite }) =>
      kind === NotificationKind.INVITE ? idText(invite?.id) : [],
    ),
  ];
}

test("an invitation waits for both until it is answered", async () => {
  const [owner, member, guest] = await newPeople(3);
  const chat = await makeCommunity(service, owner, [member]);
  const request = { chatId: chat.id, userId: idOf(guest.id) };
  // A function, because the same invitation is sent three times: new, still open, and after the
  // guest has joined.
  const invite = () => service.as(member).invite.inviteUser(request);
  const sent = (await invite()).invite;
  // The repeated call finds the open invitation and returns it before anything is counted, stored
  // or announced.
  expect(await eventsDuring(service, guest, invite)).toEqual([]);
  for (const user of [member, guest]) {
    expect(await waitingFor(user)).toEqual(Array(2).fill(idText(sent?.id)));
  }
  // The owner manages the chat and the member sent the invitation, but only the receiver can
  // accept it.
  for (const stranger of [owner, member]) {
    expect(await outcomeOf(accept(stranger, sent))).toBe("notFound");
  }
  // Listens as the sender, who has to see the invitation vanish from list and bell without asking
  // again.
  const told = await eventsDuring(service, member, () => accept(guest, sent));
  expect(kindsOf(told)).toEqual(["inviteResolved", "notificationsRemoved"]);
  for (const user of [member, guest]) expect(await waitingFor(user)).toEqual([]);
  // Accepting has removed the invitation, so a late answer meets an unknown id.
  expect(await outcomeOf(decline(guest, sent))).toBe("notFound");

  // Who adds people one by one repeats the whole list after a failure, and needs an answer each time.
  let again: Invite | undefined;
  // The guest is a member by now, so inviteToChat answers with an invitation that it neither
  // stores nor announces, and that expires at once.
  const silence = await eventsDuring(service, guest, async () => {
    again = (await invite()).invite;
  });
  expect([again?.kind.case, silence, await waitingFor(guest)]).toEqual(["chatInvite", [], []]);
});

test("an invitation ends when it is taken back, forgotten or overtaken", async () => {
  const [owner, guest] = await newPeople(2);
  const chat = await makeCommunity(service, owner, [], { handle: "many_ways" });
  const request = { chatId: chat.id, userId: idOf(guest.id) };
  // Joining must stay last: once the guest is a member, further invitations are not stored, and
  // the next round would find nothing waiting.
  const endings: ((invite: Invite | undefined) => unknown)[] = [
    (invite) => decline(owner, invite),
    () => service.clock.advance(31 * dayMs),
    () => service.as(guest).chat.joinChat({ chatId: chat.id }),
  ];
  // Each round can send the same invitation anew only because the round before has ended it.
  for (const end of endings) {
    const { invite } = await service.as(owner).invite.inviteUser(request);
    // Two entries mean one invitation, seen in the list and in the bell.
    expect((await waitingFor(guest)).length).toBe(2);
    await end(invite);
    for (const user of [owner, guest]) expect(await waitingFor(user)).toEqual([]);
  }
});

test.each(["kickParticipant", "banParticipant"] as const)(
  "nobody comes in by the invitation of somebody who was thrown out: %s",
  async (out) => {
    const [owner, member, guest] = await newPeople(3);
    const chat = await makeCommunity(service, owner, [member]);
    const request = { chatId: chat.id, userId: idOf(guest.id) };
    const { invite } = await service.as(member).invite.inviteUser(request);
    // Both methods take the same request, so the name of the method is all that differs between
    // the two runs.
    await service.as(owner).chat[out]({ chatId: chat.id, userId: idOf(member.id) });
    // The invitation goes together with its sender's membership, so the guest's answer finds none.
    expect(await outcomeOf(accept(guest, invite))).toBe("notFound");
    expect(await waitingFor(guest)).toEqual([]);
  },
);

test("managers alone see a join request, and let its sender in without going there", async () => {
  const [owner, member, guest] = await newPeople(3);
  const chat = await makeCommunity(service, owner, [member], {
    handle: "ask_first",
    joinPolicy: JoinPolicy.REQUEST,
  });
  const request = () => service.as(guest).invite.requestJoin({ chatId: chat.id, message: "Hi!" });
  const { invite } = await request();
  // The second request returns the stored one, with its id and expiry unchanged, rather than a new
  // one.
  expect((await request()).invite).toEqual(invite);
  // One entry, not two: the request reaches the owner's bell but is not among their own invites.
  expect(await waitingFor(owner)).toEqual([idText(invite?.id)]);
  expect(await waitingFor(member)).toEqual([]);
  // The repeated request logged nothing, so the last entry is still the first request. Its needs
  // field must name the right, as that marks the event as one for managers.
  const logged = service.engine.log.read(`chat:${idText(chat.id)}`, 0, 100).at(-1);
  expect(logged).toMatchObject({
    needs: ChatPermission.MANAGE_INVITES,
    event: { kind: { value: { kind: { case: "inviteUpserted", value: { invite } } } } },
  });

  // The two refusals differ: accepting first confirms membership and then misses the right, while
  // declining hides the request from whoever may not end it.
  expect(await outcomeOf(accept(member, invite))).toBe("chat/permissionDenied");
  expect(await outcomeOf(decline(member, invite))).toBe("notFound");
  // The owner is in the chat already and the guest is the one who joins, so there is no chat to
  // open.
  expect((await accept(owner, invite)).chat).toBeUndefined();
  const { notifications } = await service.as(guest).notification.listNotifications({});
  const approved = { kind: NotificationKind.JOIN_APPROVED, chatId: chat.id, snippet: chat.title };
  // Matching a whole array also checks its length: the approval is the guest's only notification.
  expect(notifications).toMatchObject([approved]);
  const { chats = [] } = (await service.as(guest).sync.getUserState({})).bundle ?? {};
  expect(chats.map(({ title }) => title)).toContain("Launch");
});

test("a join request leaves the bell of whoever may not answer it any more", async () => {
  const [owner, manager, guest] = await newPeople(3);
  const { chat: chats, invite: invites } = service.as(owner);
  const joinPolicy = JoinPolicy.REQUEST;
  const chat = await makeCommunity(service, owner, [manager], {
    handle: "who_answers",
    joinPolicy,
  });
  const target = { chatId: chat.id, userId: idOf(manager.id) };
  // Every round needs a fresh role, since the endings take it away, empty it or delete it.
  const makeManager = async () => {
    const permissions = [ChatPermission.MANAGE_INVITES];
    const { role } = await chats.upsertRole({ chatId: chat.id, name: "Door", permissions });
    await chats.assignRoles({ ...target, roleIds: role?.id ? [role.id] : [] });
    // Has the fields that upsertRole and deleteRole need to find the role again.
    return { chatId: chat.id, roleId: role?.id };
  };
  // Four ways to lose the right. The kick comes last, because the manager is no longer in the chat
  // after it.
  const endings: ((role: Awaited<ReturnType<typeof makeManager>>) => Promise<unknown>)[] = [
    () => chats.assignRoles({ ...target, roleIds: [] }),
    (role) => chats.upsertRole({ ...role, name: "Door", permissions: [] }),
    (role) => chats.deleteRole(role),
    () => chats.kickParticipant(target),
  ];
  for (const end of endings) {
    const role = await makeManager();
    const { invite } = await service.as(guest).invite.requestJoin({ chatId: chat.id });
    expect(await waitingFor(manager)).toEqual([idText(invite?.id)]);
    await end(role);
    expect(await waitingFor(manager)).toEqual([]);
    // The request itself stays open; it has left only the bell of the person who lost the right.
    expect(await waitingFor(owner)).toEqual([idText(invite?.id)]);
    // Clears the way for the next round. With the old request still open, requestJoin would return
    // it without notifying the new manager.
    await invites.declineInvite({ inviteId: invite?.id });
  }
});

test("a direct chat opens at once, by request, or not at all", async () => {
  const [shy, writer, other] = await newPeople(3);
  const ask = (from: TestUser, to: TestUser) =>
    service.as(from).invite.requestDm({ userId: idOf(to.id) });
  const allow = (privacyDm: PrivacyAudience) => service.as(shy).user.updateSettings({ privacyDm });
  const direct = (await ask(writer, other)).chat;
  // Asked from the other side, the existing chat is found again instead of a second one being
  // opened.
  expect((await ask(other, writer)).chat).toEqual(direct);

  await allow(PrivacyAudience.NOBODY);
  // Refused outright: no request is stored that could turn up after the setting changes.
  expect(await outcomeOf(ask(writer, shy))).toBe("user/privacyRestricted");
  await allow(PrivacyAudience.CONTACTS);
  // The writer is no contact of the shy person, so the setting allows a request but no instant
  // chat.
  const { chat, invite } = await ask(writer, shy);
  expect([chat, invite?.kind.case]).toEqual([undefined, "dmRequest"]);
  expect((await ask(writer, shy)).invite).toEqual(invite);
  // The one who was asked writes too, instead of answering.
  expect((await ask(shy, writer)).chat).toBeDefined();
  // The chat has opened by the crossed request, and the first request must be gone for both.
  for (const user of [shy, writer]) expect(await waitingFor(user)).toEqual([]);

  await service.as(shy).user.blockUser({ userId: idOf(other.id) });
  // Blocking is checked before the privacy setting, so this is the reason given even though
  // CONTACTS still applies.
  expect(await outcomeOf(ask(other, shy))).toBe("user/blocked");
});

test("links let people in until they are used up, expired, closed or revoked", async () => {
  const [owner, first, second] = await newPeople(3);
  const chat = await makeCommunity(service, owner);
  const chatId = chat.id;
  const newLink = async (fields = {}) =>
    (await service.as(owner).invite.createChatLink({ chatId, ...fields })).invite;
  const update = (joinPolicy: JoinPolicy) =>
    service.as(owner).chat.updateChat({ chatId, joinPolicy });
  const preview = (secret: string) => outcomeOf(service.as(second).invite.previewLink({ secret }));

  const once = secretOf(await newLink({ usageLimit: 1 }));
  // 16 random bytes are 128 bits; at 6 bits a character that makes 22 characters without padding.
  expect(once).toMatch(/^[\w-]{22}$/);
  expect(await useLink(first, once)).toMatchObject({ case: "joined", value: { id: chatId } });
  // The link is used up as well, but membership is checked first and gives the more fitting
  // answer.
  expect(await outcomeOf(useLink(first, once))).toBe("chat/alreadyParticipant");
  expect(await outcomeOf(useLink(second, once))).toBe("invite/exhausted");
  // A preview doesn't look at the usage limit, so a used-up link can still be looked at.
  expect(await preview(once)).toBe("done");

  const brief = secretOf(await newLink({ expiresAtMs: BigInt(service.clock.now() + 60_000) }));
  // Lands on the very moment of expiry, which already counts as expired.
  service.clock.advance(60_000);
  expect(await outcomeOf(useLink(second, brief))).toBe("invite/expired");
  expect(await preview(brief)).toBe("invite/expired");
  // Used-up and expired links stay in the list until somebody revokes them. The order doesn't
  // matter, so both sides are sorted.
  const listed = (await service.as(owner).sync.getChatState({ chatId })).invites.map(secretOf);
  expect(listed.sort()).toEqual([once, brief].sort());

  const link = await newLink();
  await update(JoinPolicy.INVITE_ONLY);
  expect(await outcomeOf(newLink())).toBe("invite/joinPolicyRestricted");
  // The policy also closes links that were made while the chat was still open.
  expect(await outcomeOf(useLink(second, secretOf(link)))).toBe("invite/joinPolicyRestricted");
  await update(JoinPolicy.REQUEST);
  const pending = await useLink(second, secretOf(link));
  expect(pending).toMatchObject({ case: "pending", value: { kind: { case: "chatJoinRequest" } } });
  // The second use returns the waiting request and must not count, which the usedCount of 1 below
  // confirms.
  expect(await useLink(second, secretOf(link))).toEqual(pending);
  const state = await service.as(owner).sync.getChatState({ chatId });
  expect(state.invites.find(({ id }) => idText(id) === idText(link?.id))).toMatchObject({
    kind: { value: { usedCount: 1 } },
  });

  // The owner revokes the link by the right to manage invites, since a link names no sender.
  await decline(owner, link);
  expect(await preview(secretOf(link))).toBe("invite/invalid");
  // An empty secret is refused without a search.
  expect(await outcomeOf(useLink(second, ""))).toBe("invite/invalid");
});

test("nobody fills a bell with invitations, and blocking their sender takes them out of it", async () => {
  const [stranger, guest] = await newPeople(2);
  // One chat for each invitation, because repeating an open invitation to the same chat returns it
  // without counting.
  const chats = await Promise.all(
    Array.from({ length: 30 }, () => makeCommunity(service, stranger, [])),
  );
  // Gathers the different outcomes into a set, so the tests needn't know how many calls got
  // through.
  const inviteAll = async () => {
    const toAll = chats.map(({ id: chatId }) =>
      outcomeOf(service.as(stranger).invite.inviteUser({ chatId, userId: idOf(guest.id) })),
    );
    return new Set(await Promise.all(toAll));
  };
  expect(await inviteAll()).toContain("rateLimit");
  const waiting = await waitingFor(guest);
  // Each invitation counts twice here, so fewer than 15 of the 30 have come through.
  expect(waiting.length).toBeLessThan(30);
  // Taking them back to send them again counts as well.
  const { myInvites } = await service.as(guest).sync.getUserState({});
  for (const invite of myInvites) await decline(stranger, invite);
  // The set has one member: not a single call got through, though the bell was empty again.
  expect(await inviteAll()).toEqual(new Set(["rateLimit"]));
  service.clock.advance(hourMs);
  await inviteAll();
  // After an hour the same number gets through as at first, neither more nor less.
  expect(await waitingFor(guest)).toHaveLength(waiting.length);

  await service.as(guest).user.blockUser({ userId: idOf(stranger.id) });
  // The block clears the sender's side too, not just that of the person who blocks.
  for (const user of [guest, stranger]) expect(await waitingFor(user)).toEqual([]);
  // Nor does a ban from a group that one never saw ring.
  const [{ id: chatId }] = chats as [Chat];
  await service.as(stranger).chat.banParticipant({ chatId, userId: idOf(guest.id) });
  expect((await service.as(guest).notification.listNotifications({})).notifications).toEqual([]);
});
