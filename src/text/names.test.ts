/*
 * Checks what people, bots and missing users are called in English and Russian, and which initials
 * stand in for a picture. The language is state that all these tests share, so those that compare
 * translated words set it before they ask for a name.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserKind, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { displayName, initials, senderDisplayName, senderNameOf, userLabel } from "./names";

afterAll(() => setLanguage("en"));

const user = (fields: MessageInitShape<typeof UserSchema>) => create(UserSchema, fields);

// Deletion outweighs a stored name: "Ann" becomes "Deleted account", and the kind decides between
// account and bot.
test.each<[MessageInitShape<typeof UserSchema>, string, string]>([
  [{ displayName: "Ann", handle: "ann" }, "Ann", "Ann"],
  [{ handle: "ann" }, "@ann", "@ann"],
  [{}, "Unknown", "Неизвестный"],
  [{ displayName: "Ann", deleted: true }, "Deleted account", "Удалённый аккаунт"],
  [{ displayName: "Bot", deleted: true, kind: UserKind.BOT }, "Unknown bot", "Неизвестный бот"],
])("%o is called %s, %s", async (fields, english, russian) => {
  await setLanguage("en");
  expect(displayName(user(fields))).toBe(english);
  await setLanguage("ru");
  expect(displayName(user(fields))).toBe(russian);
});

test("a missing person has the name that its place can take", async () => {
  await setLanguage("en");
  expect([displayName(null), userLabel(null), senderDisplayName(null)]).toEqual([
    "Unknown",
    "?",
    "",
  ]);
  // This message has a sender that the empty map doesn't hold, hence "Unknown"; the next one has
  // no sender at all.
  const message = create(MessageSchema, { senderUserId: uuidFromString(randomUuid()) });
  expect(senderNameOf(message, new Map())).toBe("Unknown");
  expect(senderNameOf(create(MessageSchema), new Map())).toBe("");
});

// A joined emoji counts as one character. "#️⃣" keeps its sign because a variation selector
// follows it, while "&" and "—" leave no word behind.
test.each([
  ["  ann  b. smith ", "AB"],
  ["🚀 Launch", "🚀L"],
  ["👩‍👩‍👧", "👩‍👩‍👧"],
  ["иван", "И"],
  ["Студия «Север» — новости", "СС"],
  ["Design & #️⃣ codes", "D#️⃣"],
  [" ", "?"],
])("the initials of %j are %s", (name, expected) => {
  expect(initials(name)).toBe(expected);
});
