/*
 * Checks what the reader `self` sees of a chat: its kind, title and subtitle, the other person's
 * id, the ids for requests, and muting. One table runs three functions over the same chat, because
 * they share the parameters chat, users and reader. Chats are made from partial fields, so
 * whatever a case leaves out keeps the schema's default. The language is shared state, which each
 * case of the table sets before it asks for texts.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { ChatKind, ChatSchema, ChatUserSettingsSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { UserKind, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, expect, test } from "vitest";
import { type Language, setLanguage } from "@/i18n/i18n";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { chatRefOf, chatSubtitle, chatTitle, dmPeerId, isMuted, peerKindOf } from "./chat-names";

// The language outlives a test, so the Russian cases must not leave theirs behind.
afterAll(() => setLanguage("en"));

const [self, ann, bot] = [randomUuid(), randomUuid(), randomUuid()];
/**
 * Only Ann has a handle; the bot's subtitle therefore falls back to the label of its kind.
 */
const users = new Map([
  [ann, create(UserSchema, { displayName: "Ann", handle: "ann" })],
  [bot, create(UserSchema, { displayName: "Helper", kind: UserKind.BOT })],
]);
const direct = (a: string, b: string) => ({
  kind: ChatKind.DIRECT,
  dmUserAId: uuidFromString(a),
  dmUserBId: uuidFromString(b),
});

// The reader stands on either side of the direct chats, since both orders must find the other
// person. A random id is not in `users` and gives "Unknown". The saved chat keeps its label
// although it has a handle.
test.each<[Language, MessageInitShape<typeof ChatSchema>, ...string[]]>([
  ["en", direct(self, ann), "private", "Ann", "@ann"],
  ["en", direct(bot, self), "bot", "Helper", "bot"],
  ["en", direct(self, randomUuid()), "private", "Unknown", "private chat"],
  [
    "ru",
    { kind: ChatKind.SAVED, handle: "x" },
    "saved",
    "Сохранённые сообщения",
    "Сохранённые сообщения",
  ],
  ["ru", { kind: ChatKind.GROUP, title: "Клуб" }, "group", "Клуб", "группа"],
  ["ru", { kind: ChatKind.CHANNEL, handle: "news" }, "channel", "Неизвестный", "@news"],
  ["en", { kind: ChatKind.FORUM, title: "Help" }, "forum", "Help", "forum"],
  ["en", { kind: ChatKind.TOPIC, title: "Rules" }, "topic", "Rules", "Topic"],
])("in %s, %o is shown by kind, title and subtitle", async (language, fields, ...expected) => {
  await setLanguage(language);
  const chat = create(ChatSchema, fields);
  const texts = [peerKindOf, chatTitle, chatSubtitle].map((text) => text(chat, users, self));
  expect(texts).toEqual(expected);
});

test("only a direct chat has another person", () => {
  expect(dmPeerId(create(ChatSchema, direct(ann, self)), self)).toBe(ann);
  // Both ids of a direct chat stay in place, so the null can only come from the kind.
  const group = { ...direct(ann, self), kind: ChatKind.GROUP };
  expect(dmPeerId(create(ChatSchema, group), self)).toBeNull();
});

test("requests about a chat need both of its ids", () => {
  const id = uuidFromString(ann);
  expect(chatRefOf(create(ChatSchema, { id, timelineId: uuidFromString(bot) }))).toEqual({
    chatId: ann,
    timelineId: bot,
  });
  expect(chatRefOf(create(ChatSchema, { id }))).toBeNull();
});

test("a chat is muted until its time comes, or for good", () => {
  // At time 1000 an end of 1000 is already over, as the comparison is strict, while 1001 still
  // mutes. The largest signed 64-bit number serves as "for good".
  const muted = [undefined, 1000n, 1001n, 2n ** 63n - 1n].map((mutedUntilMs) =>
    isMuted(create(ChatUserSettingsSchema, { mutedUntilMs }), 1000),
  );
  expect([isMuted(undefined), ...muted]).toEqual([false, false, false, true, true]);
});
