/*
 * Checks the sentence and the quote of notifications by turning made-up ones into rows and those
 * rows into text. Each test starts with a new client whose stores know two users and one chat.
 * Where a record isn't in the stores, the expected text shows what stands in for it.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { beforeEach, expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { idOf, makeChat, makeUser, TestClient } from "@/shell/testing/test-client";
import { notificationRowOf } from "./rows";
import { notificationText } from "./texts";

const kira = makeUser({ displayName: "Kira" });
const oleg = makeUser({ displayName: "Oleg" });
const walks = makeChat({ title: "Walks" });
let client: TestClient;
beforeEach(() => {
  client = new TestClient();
  for (const user of [kira, oleg]) client.stores.users.setKey(idOf(user), user);
  client.stores.chats.setKey(idOf(walks), walks);
});

type Fields = MessageInitShape<typeof NotificationSchema>;
/**
 * A missing quote adds no element, so a case that lists one text also fails when a quote turns up.
 */
function textOf(fields: Fields): (string | undefined)[] {
  // The given fields come last, so a case can put another actor in Kira's place.
  const notification = create(NotificationSchema, { actorUserIds: [kira.id as object], ...fields });
  const { body, quote } = notificationText(notificationRowOf(client.stores, notification));
  return quote === undefined ? [body] : [body, quote];
}

const { MENTION, REACTION, JOIN_APPROVED, BANNED, EVENT_SOON, INVITE, NEWS } = NotificationKind;
/**
 * This id is in no store, so it can stand for an unknown actor, chat or news post.
 */
const stranger = uuidFromString(randomUuid());
/**
 * The snippet differs from the chat's title to show which one was used: "Walks" while the chat is
 * known, "Old name" when it isn't.
 */
const invite = (kind: "chatInvite" | "dmRequest"): Fields => ({
  kind: INVITE,
  chatId: walks.id,
  snippet: "Old name",
  invite: { kind: { case: kind, value: { toUserId: oleg.id } } },
});

// With a count of 3 the sentence names one actor and 3 - 1 = 2 more. Kind 99 has no sentence of
// its own, so its snippet becomes the body, or a general text if that is empty too.
test.each<[Fields, ...string[]]>([
  [{ kind: MENTION, snippet: "look" }, "Kira mentioned you", "look"],
  [{ kind: MENTION, count: 3 }, "Kira and 2 more mentioned you"],
  [{ kind: MENTION, actorUserIds: [stranger] }, "Someone mentioned you"],
  [{ kind: REACTION }, "Kira reacted \u2764\ufe0f"],
  [{ kind: JOIN_APPROVED, snippet: "Garden" }, "Your request to join Garden was approved"],
  [{ kind: BANNED, snippet: "Garden" }, "You were banned in Garden"],
  [{ kind: EVENT_SOON, snippet: "Stand-up" }, "Starting soon: “Stand-up”"],
  [invite("chatInvite"), "Kira invited you to Walks"],
  [{ ...invite("chatInvite"), chatId: stranger }, "Kira invited you to Old name"],
  [invite("dmRequest"), "Kira wants to message you"],
  [{ kind: INVITE, snippet: "Garden" }, "Kira invited you to Garden"],
  [{ kind: 99 as NotificationKind, snippet: "Hello" }, "Hello"],
  [{ kind: 99 as NotificationKind }, "System notification"],
  [{ kind: NEWS, newsId: stranger }, "News: What's new"],
])("%o reads as it should", (fields, ...texts) => {
  expect(textOf(fields)).toEqual(texts);
});

// The actor is the client's own user here, which turns the sentence round: it names Oleg, who was
// asked, and not who acted.
test("one's own invitations wait for whom they ask, and news have the title of their post", () => {
  const actorUserIds = [uuidFromString(client.selfId)];
  expect(textOf({ ...invite("chatInvite"), actorUserIds })).toEqual([
    "Oleg hasn’t answered your invitation to Walks yet",
  ]);
  expect(textOf({ ...invite("dmRequest"), actorUserIds })).toEqual([
    "Oleg hasn’t answered your message request yet",
  ]);
  const newsId = randomUuid();
  const post = create(NewsPostSchema, { ru: { title: "Карты" } });
  client.stores.news.setKey(newsId, post);
  // Not written in English.
  expect(textOf({ kind: NEWS, newsId: uuidFromString(newsId) })).toEqual(["News: Карты"]);
});
