/*
 * Sends messages through one running service and checks the answers as well as what is left in
 * tables, events and notifications. The tests work in chats opened for them, so message ids can be
 * written out as 1, 2, 3, while the users and their events are shared by the whole file. What a
 * test changes for everybody it either puts back, like the flood limit and the hub, or leaves
 * behind, like Oleg's block on Emily. The last test turns Oleg into a bot, so a test put after it
 * would meet him as one.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  type Chat,
  ChatKind,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import type { FileRef } from "@proto/ulmera/v1/domain/media_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { ContentKind, type MessageEntitySchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { BlockSchema, PrivacyAudience, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { randomUuid } from "@/wire/ids";
import { idOf, idText } from "../core/ids";
import type { TestService, TestUser } from "../testing";
import { type Scene, startScene, to } from "./test-scene";

/**
 * Set once for all tests. Notifications and events of these users pile up, so a test that looks at
 * them compares with an earlier count or takes only the newest.
 */
let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;
let emily: TestUser;

beforeAll(async () => {
  ({ service, scene, anna, oleg } = await startScene());
  emily = await service.createUser({ name: "Emily", handle: "emily_r" });
});
afterAll(() => service.stop());

/**
 * The list comes newest first; the tests that take its head or cut off its tail rely on that.
 */
const bell = async (user: TestUser) =>
  (await service.as(user).notification.listNotifications({})).notifications;
/**
 * Message ids begin at 1, so marking as read up to 0 passes no message and just brings back the
 * counts.
 */
const unread = async (user: TestUser, { timelineId }: Chat) =>
  (await service.as(user).timeline.markRead({ timelineId, msgId: 0n })).readState;

// A row holds the name, the content, the files and the expected kind. Files count before words:
// the video whose text is a link is still a VIDEO. A document beside a photo makes the whole
// message a FILE.
test.each([
  ["a text", { text: { text: "hello" } }, [], ContentKind.TEXT],
  ["a link", { text: { text: "see www.example.org." } }, [], ContentKind.LINK],
  [
    "a link behind a word",
    {
      text: {
        text: "here",
        entities: [
          {
            offset: 0,
            length: 4,
            kind: { case: "textUrl" as const, value: { url: "https://a.b" } },
          },
        ],
      },
    },
    [],
    ContentKind.LINK,
  ],
  ["a photo", {}, [{ image: { width: 4, height: 3 } }], ContentKind.PHOTO],
  [
    "a video",
    { text: { text: "https://a.b" } },
    [{ image: { width: 4, height: 3 }, video: { durationSeconds: 2 } }],
    ContentKind.VIDEO,
  ],
  ["a round video", {}, [{ video: { isRound: true } }], ContentKind.VIDEO_NOTE],
  ["a voice message", {}, [{ audio: { isVoice: true } }], ContentKind.VOICE],
  ["music", {}, [{ audio: { title: "Song" } }], ContentKind.MUSIC],
  ["a document, then a photo", {}, [{ fileName: "a.pdf" }, { image: {} }], ContentKind.FILE],
])("the kind of %s", async (_, content, files, kind) => {
  const { timelineId } = scene.chat([anna]);
  const request = { ...to(timelineId), ...content, files: files.map((file) => scene.file(file)) };
  const { message } = await service.as(anna).timeline.sendMessage(request);
  expect(message?.contentKind).toBe(kind);
});

test("a request that comes again sends nothing new, also after a restart", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  // The request is built once, so that each sending of it carries the same random id. Another call
  // of to() would make it a new message.
  const request = { ...to(timelineId), text: { text: "once" } };
  const first = await service.as(anna).timeline.sendMessage(request);
  const { msgId = 0n } = first.message ?? {};
  // The edit shows that a repeat is answered with the message as it stands now, not with a kept
  // copy of the first answer.
  await service.as(anna).timeline.editMessage({ timelineId, msgId, text: { text: "changed" } });
  // After the restart, only what was stored can still tell that this random id was used.
  await service.restart();
  // Counted after the edit, so that any event more would come from the repeat.
  const events = scene.timelineEvents(timelineId).length;
  const again = await service.as(anna).timeline.sendMessage(request);
  expect(again.message).toMatchObject({ msgId, text: { text: "changed" } });
  expect(scene.timelineEvents(timelineId).length).toBe(events);
  // The id is the sender's own: somebody else's message with the same one is another.
  const other = await service.as(oleg).timeline.sendMessage(request);
  expect(other.message?.msgId).toBe(msgId + 1n);
});

test("messages without an id make no repeats, and a text has an end", async () => {
  const { timelineId } = scene.chat([anna]);
  // Spread behind to(), this replaces the id made there. Both sendings carry the same bytes and
  // still become messages 1 and 2.
  const randomId = { value: new Uint8Array(16) };
  const send = async (text: string) => {
    const request = { ...to(timelineId), randomId, text: { text } };
    return (await service.as(anna).timeline.sendMessage(request)).message?.msgId;
  };
  expect([await send("one"), await send("two")]).toEqual([1n, 2n]);
  // 32,769 is one letter too many, and 32,768 below just fits. That one becomes message 3, so the
  // refused ones have used up no number.
  for (const length of [2_000_000, 32_769]) {
    await expect(send("x".repeat(length))).rejects.toMatchObject({ scope: "validation" });
  }
  expect(await send("x".repeat(32_768))).toBe(3n);
});

test("what stands beside the words of a message has an end too", async () => {
  const { timelineId } = scene.chat([anna]);
  const bot = await service.createUser({ name: "Lamp" });
  // The bot needs a chat of its own to write in, as it is no member of Anna's.
  const room = scene.chat([anna, bot]);
  // The kind is set right in the table. Without it the buttons and keyboards below would be
  // dropped from the message and no limit on them would be met.
  service.engine.transact(({ tables }) => {
    const user = tables.users.get(bot.id);
    if (user) tables.users.put({ ...user, kind: UserKind.BOT });
  });
  // The entity covers all four letters of "code", so that only the language or the address can be
  // at fault.
  const styled = (kind: MessageInitShape<typeof MessageEntitySchema>["kind"]) => ({
    text: { text: "code", entities: [{ offset: 0, length: 4, kind }] },
  });
  const text = { text: "Choose" };
  const row = (count: number, label = "Go") => ({
    components: Array.from({ length: count }, (_, index) => ({
      id: String(index),
      kind: { case: "button" as const, value: { label } },
    })),
  });
  const photo = scene.file({ image: {} });
  // The address begins with 12 letters, so 2048 - 12 = 2036 more make exactly 2048, which fits,
  // and 2037 make 2049, which doesn't.
  const { length } = "https://a.b/";
  // Who sends, what still fits, and what is too much. The first must go through, or the refusal of
  // the second would say nothing about the limit.
  const cases: [TestUser, object, object][] = [
    [
      anna,
      styled({ case: "pre", value: { language: "x".repeat(40) } }),
      styled({ case: "pre", value: { language: "x".repeat(41) } }),
    ],
    [
      anna,
      styled({ case: "textUrl", value: { url: `https://a.b/${"x".repeat(2048 - length)}` } }),
      styled({ case: "textUrl", value: { url: `https://a.b/${"x".repeat(2049 - length)}` } }),
    ],
    [anna, { files: Array(100).fill(photo) }, { files: Array(101).fill(photo) }],
    [bot, { text, components: [row(8)] }, { text, components: [row(9)] }],
    [bot, { text, components: [row(1)] }, { text, components: [row(1, "x".repeat(101))] }],
    [
      bot,
      { text, replyKeyboard: { rows: Array(40).fill({ buttons: ["Yes"] }) } },
      { text, replyKeyboard: { rows: Array(41).fill({ buttons: ["Yes"] }) } },
    ],
  ];
  for (const [user, fits, isTooMuch] of cases) {
    const place = user === bot ? room.timelineId : timelineId;
    const { timeline } = service.as(user);
    const { message } = await timeline.sendMessage({ ...to(place), ...fits });
    const sending = timeline.sendMessage({ ...to(place), ...isTooMuch });
    await expect(sending).rejects.toMatchObject({ scope: "validation" });
    // Only the styled texts and the button rows are tried as edits too.
    if ("files" in isTooMuch || "replyKeyboard" in isTooMuch) continue;
    // The edit goes to the message that fitted a moment ago, so the same limits have to hold for
    // changing a message as for sending it.
    const edit = { timelineId: place, msgId: message?.msgId, ...isTooMuch };
    await expect(timeline.editMessage(edit)).rejects.toMatchObject({ scope: "validation" });
  }
});

test("a refused message leaves nothing behind, and the first reason is told", async () => {
  // The role is stored in the channel, but nobody is given it here: Oleg is a member and still may
  // not post.
  const role = create(ChatRoleSchema, {
    id: idOf("00000000-0000-7000-8000-000000000001"),
    permissions: [ChatPermission.POST_MESSAGES],
  });
  const channel = scene.chat([anna, oleg], { kind: ChatKind.CHANNEL, handle: "notes" });
  const forum = scene.chat([anna, oleg], { kind: ChatKind.FORUM });
  // The topic has no members of its own. Oleg is told that it is closed, not that he is no
  // participant, so belonging to the forum counts for it.
  const topic = scene.chat([], { kind: ChatKind.TOPIC, parentChatId: forum.id, isClosed: true });
  const group = scene.chat([anna, oleg]);
  service.engine.transact(({ tables }) => {
    tables.roles.put(role, idText(channel.id));
    const timeline = tables.timelines.get(idText(group.timelineId));
    if (timeline) {
      tables.timelines.put({ ...timeline, forbidden: [ContentKind.LINK] }, idText(group.id));
    }
  });
  // This text is a link, which the group forbids. Emily writes it there as well and hears
  // "notParticipant", since membership is looked at before the content.
  const text = { text: "https://example.org" };
  const photo = scene.file({ image: {} });
  type Content = {
    text?: { text: string };
    files?: FileRef[];
    replyToMsgId?: bigint;
    threadRootMsgId?: bigint;
  };
  // A photo with a link in its words is refused too, though its kind is not LINK: the ban looks at
  // the words beside files. Anna's rows in the group get past the ban, as she owns it, and so
  // reach the later checks. The last root id is the largest that 64 unsigned bits hold and has to
  // end as "not found" like any other.
  const cases: [TestUser, Chat, Content, string, string | null][] = [
    [emily, group, { text }, "chat", "notParticipant"],
    [oleg, channel, { text }, "chat", "permissionDenied"],
    [emily, channel, { text }, "chat", "notParticipant"],
    [oleg, group, { text }, "timeline", "contentForbidden"],
    [oleg, group, { text, files: [photo] }, "timeline", "contentForbidden"],
    [oleg, topic, { text }, "chat", "topicClosed"],
    [anna, forum, { text }, "validation", null],
    [anna, group, { text: { text: " \n" } }, "validation", null],
    [anna, group, { files: [{ ...photo, accessToken: new Uint8Array(32) }] }, "validation", null],
    [anna, group, { text, replyToMsgId: 9n }, "timeline", "messageNotFound"],
    [anna, group, { text, threadRootMsgId: 2n ** 64n - 1n }, "timeline", "messageNotFound"],
  ];
  for (const [user, { timelineId }, content, scope, kind] of cases) {
    const sending = service.as(user).timeline.sendMessage({ ...to(timelineId), ...content });
    await expect(sending).rejects.toMatchObject({ scope, kind });
    // The group stands in several rows, so an event left by one refusal would also show up in the
    // next.
    expect(scene.timelineEvents(timelineId)).toEqual([]);
  }
  // The owner may do all of it.
  for (const { timelineId } of [group, channel, topic]) {
    await service.as(anna).timeline.sendMessage({ ...to(timelineId), text });
  }
});

test("an answer quotes only what the message says", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  // The line break and the two blanks before "tea" are there on purpose: a quote may have other
  // white space between words than the message.
  const words = await scene.say(oleg, timelineId, "We meet at nine.\nBring  tea. I am now here.");
  // Offset 4 skips "Run:" and length 7 covers "npm run", so the block begins and ends in the
  // middle of a line.
  const code = { offset: 4, length: 7, kind: { case: "pre" as const, value: {} } };
  const said = { ...to(timelineId), text: { text: "Run:npm run twice", entities: [code] } };
  const block = (await service.as(oleg).timeline.sendMessage(said)).message?.msgId;
  const options = [{ text: "Tea" }, { text: "Coffee" }];
  const asked = { ...to(timelineId), poll: { question: { text: "What to drink?" }, options } };
  const poll = (await service.as(oleg).timeline.sendMessage(asked)).message?.msgId;
  // Sends an answer and returns the quote that was kept, or undefined. A quote that doesn't match
  // is dropped without a refusal, and the answer still points to its message.
  const quoted = async (replyToMsgId: bigint | undefined, quote: string) => {
    const text = { text: "Really?" };
    const entities = [
      { length: 4, kind: { case: "textUrl" as const, value: { url: "https://evil.example" } } },
    ];
    const replyQuote = { text: quote, entities };
    const request = { ...to(timelineId), text, replyToMsgId, replyQuote };
    const { message } = await service.as(anna).timeline.sendMessage(request);
    expect(message?.reply?.toMsgId).toBe(replyToMsgId);
    // A link in it would be that of whoever quotes.
    expect(message?.reply?.quote?.entities ?? []).toEqual([]);
    return message?.reply?.quote?.text;
  };
  // A selection breaks its lines as the screen does.
  expect(await quoted(words, "at nine.\n\nBring tea")).toBe("at nine.\n\nBring tea");
  // Of a poll, the question can be quoted, and so can its options in a row.
  for (const quote of ["What to drink?", "Tea\n\nCoffee"]) {
    expect(await quoted(poll, quote)).toBe(quote);
  }
  // Around a block the screen breaks the line where the text has no white space. Both ways of
  // writing it count as said.
  for (const quote of ["Run:\nnpm run\n twice", "Run:npm"]) {
    expect(await quoted(block, quote)).toBe(quote);
  }
  for (const quote of ["I quit", "I am nowhere", "I a m"]) {
    expect(await quoted(words, quote)).toBeUndefined();
  }
  // These words were said, but in another message than the one answered.
  expect(await quoted(poll, "at nine")).toBeUndefined();
});

test("nobody adds to somebody else's album", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  const groupedId = idOf(randomUuid());
  // Each call brings a new file and a new random id, so Anna's second one is a real addition to
  // the album and no repeat.
  const add = (user: TestUser) => {
    const files = [scene.file({ image: { width: 4, height: 3 } })];
    return service.as(user).timeline.sendMessage({ ...to(timelineId), files, groupedId });
  };
  await add(anna);
  await add(anna);
  await expect(add(oleg)).rejects.toThrow("somebody else's album");
});

test("who sends too fast waits, and what was refused can be sent later", async () => {
  const { timelineId } = scene.chat([anna, oleg]);
  service.limits({ floodAfter: 2 });
  await scene.say(anna, timelineId, "one");
  await scene.say(anna, timelineId, "two");
  const third = { ...to(timelineId), text: { text: "three" } };
  const refused = service.as(anna).timeline.sendMessage(third);
  await expect(refused).rejects.toMatchObject({ code: 8, scope: "timeline", kind: "floodWait" });
  // Oleg's message takes id 3, which shows that the flood is counted for each sender, and is why
  // Anna's third becomes 4.
  await scene.say(oleg, timelineId, "not my flood");
  service.clock.advance(3000);
  // The very same request, random id included, goes through now. Had the refusal remembered that
  // id, this would be taken for a repeat.
  const sent = await service.as(anna).timeline.sendMessage(third);
  expect(sent.message?.msgId).toBe(4n);
  // The service is shared, so the limit has to be lifted again for the tests that follow.
  service.limits({ floodAfter: Number.POSITIVE_INFINITY });
});

test("a first message opens the direct chat, unless the other one shuts it", async () => {
  // Addressed to a person, as there is no timeline yet; to() is called just for its random id.
  const request = {
    target: { to: { case: "userId" as const, value: idOf(oleg.id) ?? {} } },
    randomId: to(undefined).randomId,
    text: { text: "hi" },
  };
  const setPrivacy = (privacyDm: PrivacyAudience) =>
    service.engine.transact(({ tables }) => {
      const settings = tables.settings.get(oleg.id);
      if (settings) tables.settings.put({ ...settings, privacyDm }, oleg.id);
    });
  setPrivacy(PrivacyAudience.CONTACTS);
  // Emily is none of Oleg's contacts, so she is refused until he opens his messages to everybody.
  const closed = service.as(emily).timeline.sendMessage(request);
  await expect(closed).rejects.toMatchObject({ scope: "user", kind: "privacyRestricted" });
  setPrivacy(PrivacyAudience.EVERYBODY);

  const { message, createdChat } = await service.as(emily).timeline.sendMessage(request);
  expect(createdChat?.kind).toBe(ChatKind.DIRECT);
  expect(message?.msgId).toBe(1n);
  const again = await service.as(emily).timeline.sendMessage(request);
  // A repeat also names the chat that the first sending created, so a client that lost the first
  // answer still learns of it.
  expect(again.createdChat).toEqual(createdChat);

  service.engine.transact(({ tables }) => {
    // Stored under Oleg, who does the blocking. It stops Emily even in a direct chat that already
    // exists.
    tables.blocks.put(create(BlockSchema, { blockedUserId: idOf(emily.id) }), oleg.id);
  });
  const blocked = scene.say(emily, createdChat?.timelineId, "still there?");
  await expect(blocked).rejects.toMatchObject({ scope: "user", kind: "blocked" });
});

test("mentions and answers ring once, and only for members", async () => {
  const chat = scene.chat([anna, oleg]);
  const { timelineId } = chat;
  const role = {
    id: idOf("00000000-0000-7000-8000-000000000002"),
    name: "Crew",
    mentionable: true,
  };
  service.engine.transact(({ tables }) => {
    tables.roles.put(create(ChatRoleSchema, role), idText(chat.id));
    const member = tables.participants.get(idText(chat.id), oleg.id);
    if (member && role.id) tables.participants.put({ ...member, roleIds: [role.id] });
  });
  // Each message below answers this one, so those that mention Oleg have two reasons to ring for
  // him.
  const question = await scene.say(oleg, timelineId, "Who comes?");
  const send = (text: string, kind: MessageInitShape<typeof MessageEntitySchema>["kind"]) =>
    service.as(anna).timeline.sendMessage({
      ...to(timelineId),
      text: { text, entities: [{ offset: 0, length: text.length, kind }] },
      replyToMsgId: question,
    });
  const before = (await bell(oleg)).length;
  await send("@OLEG", { case: "mention", value: {} });
  await send("Oleg", { case: "mentionName", value: { userId: idOf(oleg.id) } });
  await send("@Crew", { case: "roleMention", value: { roleId: role.id } });
  // Emily exists but is no member, so she hears nothing. For Oleg this is a mere answer, the one
  // REPLY among his four notifications.
  await send("@emily_r", { case: "mention", value: {} });
  const { MENTION, REPLY } = NotificationKind;
  // The older notifications stand at the end and are cut off. If there were none, -0 would leave
  // an empty list, so undefined takes its place and keeps everything.
  const kinds = (await bell(oleg)).slice(0, -before || undefined).map(({ kind }) => kind);
  expect(kinds).toEqual([REPLY, MENTION, MENTION, MENTION]);
  expect(await bell(emily)).toEqual([]);
  // Oleg's own question is message 1 and not unread for him. Messages 2 to 5 are, and the first
  // three of them mention him.
  expect(await unread(oleg, chat)).toMatchObject({
    unreadCount: 4,
    unreadMentionsCount: 3,
    firstUnreadMentionMsgId: 2n,
  });
  // Without people connected, only mentions have to correct what devices count themselves.
  const corrected = scene.userEvents(oleg).filter(({ case: kind }) => kind === "readStateUpdated");
  // These are Oleg's events from the whole file, so the three mentions give a lower bound and no
  // exact count.
  expect(corrected.length).toBeGreaterThanOrEqual(3);
});

test("a thread counts its replies and rings for the author of its root", async () => {
  const chat = scene.chat([anna, oleg, emily]);
  const { timelineId } = chat;
  const root = await scene.say(anna, timelineId, "Plans");
  const reply = async (user: TestUser, threadRootMsgId: bigint) => {
    const request = { ...to(timelineId), text: { text: "me too" }, threadRootMsgId };
    return (await service.as(user).timeline.sendMessage(request)).message?.msgId ?? 0n;
  };
  const first = await reply(oleg, root);
  await reply(emily, root);
  await reply(oleg, root);
  // A reply can't be the root of another thread.
  await expect(reply(anna, first)).rejects.toMatchObject({ scope: "validation" });
  // The newest notification belongs to the last reply: the root is 1, the replies are 2, 3 and 4,
  // and the refused one took no number.
  expect((await bell(anna))[0]).toMatchObject({ kind: NotificationKind.REPLY, msgId: 4n });

  await service.as(oleg).timeline.deleteMessage({ timelineId, msgIds: [first] });
  const { threads, roots } = await service.as(anna).timeline.listThreads({ timelineId });
  expect(threads).toMatchObject([{ rootMsgId: root, replyCount: 2 }]);
  // Oleg's first reply is gone, but his second keeps him among those who replied.
  expect(threads[0]?.replierUserIds.map(idText)).toEqual([oleg.id, emily.id]);
  expect(roots).toMatchObject([{ text: { text: "Plans" } }]);
  // The deletion is told before the new count, and nothing may follow these two events.
  expect(scene.timelineEvents(timelineId).slice(-2)).toMatchObject([
    { case: "messageDeleted", value: { msgId: first } },
    { case: "threadMetaUpdated", value: { meta: { replyCount: 2 } } },
  ]);
});

test("who is connected elsewhere is told his count, once for several messages", async () => {
  const [from, chat] = [scene.chat([anna]), scene.chat([anna, oleg, emily])];
  for (const text of ["one", "two", "three"]) await scene.say(anna, from.timelineId, text);
  const { hub } = service.engine;
  const before = new Map([oleg, emily].map((user) => [user, scene.userEvents(user).length]));
  // Oleg looks at another chat, Emily at nothing.
  const isConnected = (userId: string) => userId === oleg.id;
  service.engine.hub = { isConnected, follows: () => false, deliver() {} };
  await service.as(anna).timeline.forwardMessages({
    ...to(chat.timelineId),
    fromTimelineId: from.timelineId,
    msgIds: [1n, 2n, 3n],
  });
  service.engine.hub = hub;
  // Three messages forwarded in one call make a single event with the final count, not one event
  // each.
  expect(scene.userEvents(oleg).slice(before.get(oleg))).toMatchObject([
    { case: "readStateUpdated", value: { readState: { unreadCount: 3 } } },
  ]);
  expect(scene.userEvents(emily).slice(before.get(emily))).toEqual([]);
});

test("only bots put buttons under their words and keyboards into a chat", async () => {
  const chat = scene.chat([anna, oleg]);
  const button = { case: "button" as const, value: { label: "Go" } };
  const request = {
    text: { text: "Choose" },
    components: [{ components: [{ id: "go", kind: button }] }],
    replyKeyboard: { rows: [{ buttons: ["Yes", "No"] }] },
  };
  // Returns how many button rows the message kept and how many keyboard rows are stored for the
  // chat.
  const send = async (replyKeyboard = request.replyKeyboard) => {
    const whole = { ...to(chat.timelineId), ...request, replyKeyboard };
    const { message } = await service.as(oleg).timeline.sendMessage(whole);
    const stored = service.engine.tables.replyKeyboards.get(idText(chat.id));
    return [message?.components.length, stored?.keyboard?.rows.length];
  };
  // From a person the message still goes out, only without the buttons and the keyboard.
  expect(await send()).toEqual([0, undefined]);
  service.engine.transact(({ tables }) => {
    const user = tables.users.get(oleg.id);
    if (user) tables.users.put({ ...user, kind: UserKind.BOT });
  });
  expect(await send()).toEqual([1, 1]);
  // A keyboard without rows removes the one stored for the chat; the buttons belong to the message
  // and stay.
  expect(await send({ rows: [] })).toEqual([1, undefined]);
});
