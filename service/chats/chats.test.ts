/*
 * Takes chats through their life by calling the service as its users do: from creation and joining
 * to roles, bans, new owners and deletion. A test makes calls as somebody, then compares the
 * answers, the outcomes as texts, or the events that reached a user or a chat meanwhile. Service,
 * clock and the three users are shared by all tests, so what one test leaves behind is there for
 * the next, and a test that needs a handle takes one of its own. Where answers and events don't
 * show enough, the tests look into the engine's tables and log.
 */
import { type Chat, ChatKind, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { HistoryDirection } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { hourMs } from "@/lib/durations";
import { NIL_UUID, randomUuid, uuidFromString } from "@/wire/ids";
import { idOf, idText } from "../core/ids";
import { TestReader } from "../sync/test-reader";
import { startTestService, type TestService, type TestUser } from "../testing";
import { eventsDuring, makeCommunity, outcomeOf } from "./test-tools";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
let emily: TestUser;

beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  emily = await service.createUser({ name: "Emily", handle: "emily_r" });
});
afterAll(() => service.stop());

/**
 * Only the timeline of the given chat counts, so a copy of the chat with another `timelineId`
 * writes into a call. The fresh random id makes each message a new one and not the repeat of an
 * earlier request.
 */
const say = (user: TestUser, { timelineId }: Chat, text: string) =>
  service.as(user).timeline.sendMessage({
    target: { to: { case: "timelineId", value: timelineId ?? {} } },
    randomId: idOf(randomUuid()),
    text: { text },
  });
const chatsOf = async (user: TestUser) =>
  (await service.as(user).sync.getUserState({})).bundle?.chats.map(({ id }) => idText(id)) ?? [];
const kindsOf = (events: { case?: string }[]) => events.map((event) => event.case);

test("a new chat has its owner, and invites only those who allow it", async () => {
  const tom = await service.createUser({ name: "Tom" });
  await service.as(tom).user.updateSettings({ privacyInvites: PrivacyAudience.NOBODY });
  // Oleg stands here twice, Tom lets nobody invite him, and Anna is the owner herself. Only one
  // invite may come of these four ids.
  const inviteUserIds = [oleg.id, tom.id, oleg.id, anna.id].flatMap((id) => idOf(id) ?? []);
  let chat: Chat | undefined;
  const events = await eventsDuring(service, anna, async () => {
    const request = { kind: ChatKind.GROUP, title: "  Autumn \n launch ", inviteUserIds };
    chat = (await service.as(anna).chat.createChat(request)).chat;
  });
  // The title was sent with spaces around it and a line break inside: the ends are cut, and each
  // run of blanks becomes one space. No join policy was sent, so this is the default.
  expect(chat).toMatchObject({ title: "Autumn launch", joinPolicy: JoinPolicy.OPEN });
  expect(kindsOf(events)).toEqual([
    "membershipGranted",
    "notificationUpserted",
    "readStateUpdated",
  ]);
  const chatId = chat?.id;
  const { participants } = await service.as(anna).chat.listParticipants({ chatId });
  // An invite makes nobody a member: until Oleg accepts, the owner is alone.
  expect(participants.map(({ userId }) => idText(userId))).toEqual([anna.id]);
  const waiting = async (user: TestUser) =>
    (await service.as(user).sync.getUserState({})).myInvites.length;
  expect([await waiting(oleg), await waiting(tom)]).toEqual([1, 0]);
});

test("ways into a chat, and their refusals", async () => {
  const community = (handle: string, joinPolicy = JoinPolicy.OPEN) =>
    makeCommunity(service, anna, [], { handle, joinPolicy });
  const open = await community("open_chat");
  // The order matters: the first case lets Oleg in, so the second finds him inside the same chat.
  // A chat without a handle answers as if it didn't exist, while one with a handle admits that
  // joining needs a request.
  const cases: [Chat, string][] = [
    [open, "done"],
    [open, "chat/alreadyParticipant"],
    [await community("by_request", JoinPolicy.REQUEST), "invite/joinPolicyRestricted"],
    [await community(""), "notFound"],
  ];
  for (const [chat, outcome] of cases) {
    expect(await outcomeOf(service.as(oleg).chat.joinChat({ chatId: chat.id }))).toBe(outcome);
  }
});

test("who leaves and comes back starts at the last message", async () => {
  const chat = await makeCommunity(service, anna, [oleg], { handle: "come_back" });
  const chatId = chat.id;
  // A personal setting, made only to see further down that it goes with the membership.
  await service.as(oleg).chat.updateChatUserSettings({ chatId, pinned: true });
  expect(await outcomeOf(service.as(anna).chat.leaveChat({ chatId }))).toBe("chat/ownerImmutable");
  const left = await eventsDuring(service, oleg, () => service.as(oleg).chat.leaveChat({ chatId }));
  expect(kindsOf(left)).toEqual(["membershipRevoked"]);
  expect(await chatsOf(oleg)).not.toContain(idText(chatId));
  await say(anna, chat, "while he was away");
  const call = service.engine.tables.calls.get(idText(chat.callId));
  // A chat and its call have a timeline each, and Oleg misses one message in both.
  await say(anna, { ...chat, timelineId: call?.timelineId }, "and in the call");
  const back = await eventsDuring(service, oleg, () => service.as(oleg).chat.joinChat({ chatId }));
  // Coming back sends a read state for each of the two timelines, with nothing unread. The one
  // with 1n is that of the call, where the missed message is the only one; the chat's own timeline
  // began with the notice of its creation, and is further on.
  expect(back).toMatchObject([
    { case: "membershipGranted", value: { chat: { title: "Launch" } } },
    { case: "readStateUpdated", value: { readState: { unreadCount: 0 } } },
    { case: "readStateUpdated", value: { readState: { unreadCount: 0, lastReadMsgId: 1n } } },
  ]);
  const { myChatSettings } = await service.as(oleg).sync.getUserState({});
  expect(myChatSettings).toEqual([]);
  expect(await outcomeOf(say(oleg, chat, "hello again"))).toBe("done");
});

test("who comes and goes all the time fills no chat, and its last word on them is true", async () => {
  const chat = await makeCommunity(service, anna, [], { handle: "revolving_door" });
  const { id: chatId, timelineId } = chat;
  // Gives the kinds of the notices that still stand, oldest first. Deleted ones are left out,
  // since a notice that no longer holds is taken away.
  const told = async () => {
    const direction = HistoryDirection.BEFORE;
    const { messages } = await service.as(anna).timeline.getHistory({ timelineId, direction });
    return messages.filter(({ isDeleted }) => !isDeleted).map(({ action }) => action?.kind.case);
  };
  const join = () => service.as(oleg).chat.joinChat({ chatId });
  const leave = () => service.as(oleg).chat.leaveChat({ chatId });
  // Each step is compared with everything that stands after it. The first leaving gets a notice of
  // its own; from then on there is one notice about Oleg, which says whether he is in or out.
  const steps: [() => Promise<unknown>, string[]][] = [
    [join, ["memberJoined"]],
    [leave, ["memberJoined", "memberLeft"]],
    [join, ["memberJoined"]],
    [leave, ["memberLeft"]],
    [join, ["memberJoined"]],
  ];
  for (const [step, words] of steps) {
    await step();
    expect(await told()).toEqual(["chatCreated", ...words]);
  }
  // Message 1 tells of the creation, 2 and 3 of the first joining and leaving. The three steps
  // after these used up no further number, so they changed or deleted what was there.
  expect(service.engine.tables.timelines.get(idText(timelineId))?.lastMsgId).toBe(3n);
  // After an hour the last notice is left as it is: the leaving is told in a new one beside it.
  service.clock.advance(hourMs);
  await leave();
  expect(await told()).toEqual(["chatCreated", "memberJoined", "memberLeft"]);

  // Others removed them: that they are back is news.
  await join();
  await service.as(anna).chat.kickParticipant({ chatId, userId: idOf(oleg.id) });
  await join();
  // Only the end is compared, because the joining before the kick may still merge with the leaving
  // before it. The kick stays, though Oleg is back at once; a leaving of his own would have
  // vanished.
  expect((await told()).slice(-2)).toEqual(["memberKicked", "memberJoined"]);
});

test("topics belong to everybody in their forum, and go with it", async () => {
  const forum = await makeCommunity(service, anna, [oleg], { kind: ChatKind.FORUM });
  const newTopic = async (title: string) =>
    (await service.as(anna).chat.createTopic({ forumId: forum.id, title })).topic as Chat;
  const tools = await newTopic("Tools");
  // Oleg gets the topic without joining it, since members are kept for the forum alone. Wood has
  // rank 2 as the second topic, and one unread message from the start.
  const events = await eventsDuring(service, oleg, () => newTopic("Wood"));
  expect(events).toMatchObject([
    { case: "membershipGranted", value: { chat: { title: "Wood", sortRank: 2 } } },
    { case: "readStateUpdated", value: { readState: { unreadCount: 1 } } },
  ]);
  expect(await outcomeOf(say(oleg, tools, "a saw"))).toBe("done");

  // Who came and went is told in the forum itself, which nobody can open: it must not stay unread.
  const late = await service.createUser({ name: "Late" });
  const { invite } = await service
    .as(oleg)
    .invite.inviteUser({ chatId: forum.id, userId: idOf(late.id) });
  await service.as(late).invite.acceptInvite({ inviteId: invite?.id });
  expect(await outcomeOf(say(late, tools, "a hammer"))).toBe("done");
  const device = new TestReader(service, late);
  const leave = () => service.as(late).chat.leaveChat({ chatId: forum.id });
  let told: unknown;
  const left = kindsOf(
    await eventsDuring(service, late, async () => {
      // One watch runs inside the other, so that a single leaving is seen from both sides: Oleg's
      // events land in `told`, those of Late in `left`.
      told = await eventsDuring(service, oleg, leave);
    }),
  );
  // Oleg's devices are switched off, and find it when they come back.
  expect(told).toMatchObject([
    { case: "readStateUpdated", value: { readState: { unreadCount: 0 } } },
  ]);
  // One for the forum and one for each of its two topics, Tools and Wood.
  expect(left).toEqual(["membershipRevoked", "membershipRevoked", "membershipRevoked"]);
  device.close();

  const remove = (user: TestUser, { id }: Chat) => service.as(user).chat.deleteChat({ chatId: id });
  // A plain member may write in a topic, but deleting it takes a right that Oleg doesn't hold.
  expect(await outcomeOf(remove(oleg, tools))).toBe("chat/permissionDenied");
  const { myReadStates } = await service.as(oleg).sync.getUserState({});
  const own = myReadStates.find(
    ({ timelineId }) => idText(timelineId) === idText(forum.timelineId),
  );
  expect(own?.unreadCount).toBe(0);
  await remove(anna, tools);
  // Tools is gone already, so Oleg loses two chats here: first Wood, then the forum, which has to
  // come last.
  const gone = await eventsDuring(service, oleg, () => remove(anna, forum));
  expect(kindsOf(gone)).toEqual(["membershipRevoked", "membershipRevoked"]);
  expect(gone.at(-1)).toMatchObject({ value: { chatId: forum.id } });
  for (const user of [anna, oleg, late])
    expect(await chatsOf(user)).not.toContain(idText(forum.id));
  // The topic was deleted before its forum, and its timeline can't be found even by the former
  // owner.
  expect(await outcomeOf(say(anna, tools, "anybody?"))).toBe("notFound");
});

test("either side deletes a direct chat, and a new message opens another one", async () => {
  // The random id comes from outside, so that the test can send exactly the same request again.
  const write = (randomId: string) =>
    service.as(anna).timeline.sendMessage({
      target: { to: { case: "userId", value: idOf(emily.id) ?? {} } },
      randomId: idOf(randomId),
      text: { text: "hi" },
    });
  const first = randomUuid();
  const { createdChat } = await write(first);
  // Leaving a direct chat removes it for both: Emily goes, and the chat is missing from Anna's
  // list.
  await service.as(emily).chat.leaveChat({ chatId: createdChat?.id });
  expect(await chatsOf(anna)).not.toContain(idText(createdChat?.id));
  // A request whose answer got lost must not bring back what was deleted meanwhile.
  expect(await outcomeOf(write(first))).toBe("timeline/messageNotFound");
  // A new random id is a new message: it opens a chat with another id, whose numbers start at 1
  // again.
  const again = await write(randomUuid());
  expect(again.createdChat?.id).not.toEqual(createdChat?.id);
  expect(again.message?.msgId).toBe(1n);
});

test("a role gives rights, and with those over invites all that wait", async () => {
  const chat = await makeCommunity(service, anna, [oleg]);
  const chatId = chat.id;
  const userId = idOf(oleg.id);
  const rename = () => service.as(oleg).chat.updateChat({ chatId, title: "Lift-off" });
  // The nil id makes a new role; the id of an existing one changes that role, whose rights become
  // exactly those in the list.
  const upsert = (roleId: string, permissions: ChatPermission[]) =>
    service
      .as(anna)
      .chat.upsertRole({ chatId, roleId: uuidFromString(roleId), name: "Crew", permissions });
  // Gives the chat an invite that is waiting before Oleg may see any.
  await service.as(anna).invite.createChatLink({ chatId });
  const { role } = await upsert(NIL_UUID, [ChatPermission.MANAGE_CHAT]);
  const roleIds = role?.id ? [role.id] : [];

  // The role exists, but nobody holds it yet, so it changes nothing for Oleg.
  expect(await outcomeOf(rename())).toBe("chat/permissionDenied");
  await service.as(anna).chat.assignRoles({ chatId, userId, roleIds });
  const renamed = await eventsDuring(service, chat, rename);
  expect(renamed).toMatchObject([{ case: "updated", value: { chat: { title: "Lift-off" } } }]);
  const { notifications } = await service.as(oleg).notification.listNotifications({});
  expect(notifications[0]).toMatchObject({ kind: NotificationKind.ROLE_ASSIGNED, chatId });

  const { log } = service.engine;
  const name = `chat:${idText(chatId)}`;
  // Remembers the end of the chat's log, so that only what the next change adds is read.
  const before = log.head(name);
  await upsert(idText(role?.id), [ChatPermission.MANAGE_INVITES]);
  // Everybody in the chat hears of the role. The waiting link is sent once more, marked for Oleg
  // alone, because he may see invites only from this moment on.
  expect(log.read(name, before, 10)).toMatchObject([
    { event: { kind: { value: { kind: { case: "roleUpserted" } } } } },
    { onlyFor: oleg.id, event: { kind: { value: { kind: { case: "inviteUpserted" } } } } },
  ]);

  await service.as(anna).chat.deleteRole({ chatId, roleId: role?.id });
  const state = await service.as(oleg).sync.getChatState({ chatId });
  // With the role goes all that came from it: it is missing from Oleg's roles and from the chat's,
  // and he no longer gets the link, which nobody has withdrawn.
  expect([state.me?.roleIds, state.roles, state.invites]).toEqual([[], [], []]);
  expect(await outcomeOf(rename())).toBe("chat/permissionDenied");
});

test("whoever manages roles gives and takes no rights that they don't hold", async () => {
  const chat = await makeCommunity(service, anna, [oleg]);
  const chatId = chat.id;
  const { MANAGE_ROLES, KICK, BAN } = ChatPermission;
  const upsert = (
    who: TestUser,
    permissions: ChatPermission[],
    roleId = uuidFromString(NIL_UUID),
  ) => service.as(who).chat.upsertRole({ chatId, roleId, name: "Crew", permissions });
  const roleOf = async (permissions: ChatPermission[]) =>
    (await upsert(anna, permissions)).role?.id ?? uuidFromString(NIL_UUID);
  // Oleg will hold the steward's role: he may manage roles and kick, but not ban. The bouncer's
  // role has just the right that he lacks.
  const [steward, bouncer] = [await roleOf([MANAGE_ROLES, KICK]), await roleOf([BAN])];
  const assign = (who: TestUser, roleIds: (typeof steward)[]) =>
    service.as(who).chat.assignRoles({ chatId, userId: idOf(oleg.id), roleIds });
  await assign(anna, [steward]);

  const denied = "chat/permissionDenied";
  // Four ways to move a right that Oleg doesn't hold: giving himself the role that has BAN, adding
  // BAN to his own role, emptying the bouncer's role, and deleting it. The last two would take the
  // right from others.
  expect(await outcomeOf(assign(oleg, [steward, bouncer]))).toBe(denied);
  expect(await outcomeOf(upsert(oleg, [MANAGE_ROLES, KICK, BAN], steward))).toBe(denied);
  expect(await outcomeOf(upsert(oleg, [], bouncer))).toBe(denied);
  expect(await outcomeOf(service.as(oleg).chat.deleteRole({ chatId, roleId: bouncer }))).toBe(
    denied,
  );
  // What is already in a role may stay there.
  expect(await outcomeOf(upsert(oleg, [BAN, KICK], bouncer))).toBe("done");
});

test("a new owner holds all rights, the former one none", async () => {
  const chat = await makeCommunity(service, anna, [oleg]);
  const chatId = chat.id;
  const transfer = (from: TestUser, to: TestUser) =>
    outcomeOf(service.as(from).chat.transferOwnership({ chatId, toUserId: idOf(to.id) }));
  // Whoever isn't the owner is refused for that, whatever the target is. The owner hears
  // "notFound" about Emily, because she isn't a member.
  expect(await transfer(oleg, oleg)).toBe("chat/permissionDenied");
  expect(await transfer(anna, emily)).toBe("notFound");
  const { bot } = await service.as(anna).bot.createBot({ handle: "keeper_bot", displayName: "x" });
  const botUserId = bot?.user?.id;
  await service.as(anna).bot.addBotToChat({ botUserId, chatId });
  const toBot = service.as(anna).chat.transferOwnership({ chatId, toUserId: botUserId });
  // The bot was added to the chat, so it fails for being a bot and not for being outside.
  expect(await outcomeOf(toBot)).toBe("validation");
  expect(await transfer(anna, oleg)).toBe("done");
  // The same call worked a moment ago; now Anna isn't the owner any more. She got no role in
  // exchange either, so the kick below is refused as well.
  expect(await transfer(anna, oleg)).toBe("chat/permissionDenied");
  const kick = (who: TestUser, whom: TestUser) =>
    outcomeOf(service.as(who).chat.kickParticipant({ chatId, userId: idOf(whom.id) }));
  expect(await kick(anna, oleg)).toBe("chat/permissionDenied");
  // The owner can't be removed, not even by himself.
  expect(await kick(oleg, oleg)).toBe("chat/ownerImmutable");
  expect(await kick(oleg, anna)).toBe("done");
});

test("banned people are out, and no way leads back until the ban ends", async () => {
  const chat = await makeCommunity(service, anna, [oleg], { handle: "strict_chat" });
  const chatId = chat.id;
  const userId = idOf(oleg.id);
  const { invite } = await service.as(anna).invite.createChatLink({ chatId });
  // The secret is in the answer only if the invite is a link. It is fetched before the ban, to
  // show that an older link doesn't help either.
  const secret = invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  await service.as(anna).chat.kickParticipant({ chatId, userId });
  // A kick alone doesn't keep Oleg from asking to come back. The request that waits now is what
  // the ban has to clear away.
  await service.as(oleg).invite.requestJoin({ chatId });

  const events = await eventsDuring(service, chat, () =>
    service.as(anna).chat.banParticipant({ chatId, userId }),
  );
  // Oleg was outside already, so nobody counts one member less.
  expect(kindsOf(events)).toEqual(["inviteRemoved"]);
  const { notifications } = await service.as(oleg).notification.listNotifications({});
  expect(notifications[0]).toMatchObject({ kind: NotificationKind.BANNED, snippet: "Launch" });
  const ways = () => [
    service.as(oleg).chat.joinChat({ chatId }),
    service.as(oleg).invite.requestJoin({ chatId }),
    service.as(oleg).invite.useChatLink({ secret }),
    service.as(anna).invite.inviteUser({ chatId, userId }),
  ];
  // Each of the four is refused and changes nothing, so they may run at once. The last one is
  // Anna's: even the owner can't invite somebody who is banned.
  expect(await Promise.all(ways().map(outcomeOf))).toEqual(Array(4).fill("chat/banned"));
  expect((await service.as(anna).chat.listBans({ chatId })).bans).toMatchObject([{ userId }]);
  await service.as(anna).chat.unbanParticipant({ chatId, userId });
  // The ban leaves nothing behind: the handle lets Oleg in again without an invite.
  expect(await outcomeOf(service.as(oleg).chat.joinChat({ chatId }))).toBe("done");
});

test("a change touches only what it names", async () => {
  const handle = "changing_chat";
  const chat = await makeCommunity(service, anna, [], { handle });
  const chatId = chat.id;
  const change = (fields: object) => service.as(anna).chat.updateChat({ chatId, ...fields });
  await change({ about: "All about it", joinPolicy: JoinPolicy.REQUEST });
  // This request names only the signatures; what the one before it set has to be there still.
  expect((await change({ signatures: true })).chat).toMatchObject({
    title: "Launch",
    about: "All about it",
    handle,
    joinPolicy: JoinPolicy.REQUEST,
    signatures: true,
  });
  // An empty text is a value and clears the field, unlike a field that is left out.
  expect((await change({ about: "", handle: "" })).chat).toMatchObject({ about: "", handle: "" });
  // The title is the one that the chat has, so nothing is stored or told.
  expect(await eventsDuring(service, chat, () => change({ title: "Launch" }))).toEqual([]);
  // The id is a random one that belongs to no uploaded file, so the picture is refused and the
  // chat stays as it was.
  const stolen = { fileId: idOf(randomUuid()), accessToken: new Uint8Array(32) };
  expect(await outcomeOf(change({ avatarFile: stolen }))).toBe("validation");

  // The policy is stored with the timeline and not in the chat, so it is read back from the
  // timeline's state.
  await change({ contentPolicy: { forbidden: [ContentKind.LINK], forbidForwardsOut: true } });
  const { timeline } = await service
    .as(anna)
    .sync.getTimelineState({ timelineId: chat.timelineId });
  expect(timeline).toMatchObject({ forbidden: [ContentKind.LINK], forbidForwardsOut: true });
});

test("only groups, channels and forums are run like communities", async () => {
  const { bundle } = await service.as(anna).sync.getUserState({});
  // The saved chat is in Anna's state though no test creates it. All the calls below are about
  // this one.
  const chatId = bundle?.chats.find(({ kind }) => kind === ChatKind.SAVED)?.id;
  const userId = idOf(oleg.id);
  const { chat, invite } = service.as(anna);
  const calls = [
    invite.inviteUser({ chatId, userId }),
    invite.createChatLink({ chatId }),
    chat.banParticipant({ chatId, userId }),
    chat.upsertRole({ chatId, name: "Crew" }),
    chat.updateChat({ chatId, title: "Mine" }),
    chat.leaveChat({ chatId }),
    chat.deleteChat({ chatId }),
  ];
  // The set shows that all seven end alike. Anna holds every right in her saved chat, so it is the
  // kind of chat that is refused and not the person.
  expect(new Set(await Promise.all(calls.map(outcomeOf)))).toEqual(new Set(["validation"]));
});

test("long lists come in pages without gaps or doubles", async () => {
  // The six share two names, three people each, so a page often ends between equal names. A cursor
  // that knew only the name would skip or repeat somebody there.
  const members = await Promise.all(
    Array.from({ length: 6 }, (_, index) => service.createUser({ name: `Reader ${index % 2}` })),
  );
  const { id: chatId } = await makeCommunity(service, anna, members, { title: "Readers" });
  const listed: string[] = [];
  const found: string[] = [];
  let cursor: Uint8Array = new Uint8Array();
  // An empty cursor means the start when it is sent and the end when it comes back, so the check
  // stands after the call. Seven members at three a page make pages of 3, 3 and 1.
  do {
    const answer = await service
      .as(anna)
      .chat.listParticipants({ chatId, page: { cursor, limit: 3 } });
    listed.push(...answer.participants.map(({ userId }) => idText(userId)));
    cursor = answer.page?.nextCursor ?? cursor;
  } while (cursor.length > 0);
  // The list is compared as it came: participants are ordered by their ids. It holds one entry for
  // each member, so a gap or a double would show.
  expect(listed).toEqual([anna, ...members].map(({ id }) => id).sort());
  // The first loop ended with an empty cursor, so this one begins at the start. The six hits come
  // as 4 and 2, and neither the space nor the capitals in the query matter.
  do {
    const answer = await service
      .as(anna)
      .user.searchUsers({ query: " READER", page: { cursor, limit: 4 } });
    found.push(...answer.hits.map(({ user }) => idText(user?.id)));
    cursor = answer.page?.nextCursor ?? cursor;
  } while (cursor.length > 0);
  // Hits come in an order of their own, so they are sorted before comparing; doubles would still
  // show.
  expect(found.sort()).toEqual(members.map(({ id }) => id).sort());
});
