/*
 * Tests which chats are offered as places to forward to, and how a title search matches. Each test
 * fills the tables of a new test client through addChat, or builds a row directly, then asks the
 * functions from targets with that client's stores.
 */
import { create } from "@bufbuild/protobuf";
import {
  ChatKind,
  ChatParticipantSchema,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { beforeEach, expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { idOf, makeChat, makeUser, TestClient } from "@/shell/testing/test-client";
import { canPostTo, forumTopicTargets, titleMatches } from "./targets";

let client: TestClient;
// A new client for each test keeps chats added by one out of the topic lists of the next.
beforeEach(() => {
  client = new TestClient();
});

type Fields = NonNullable<Parameters<typeof makeChat>[0]>;

/** A chat of the user, who holds one role with these rights; without them its roles aren't loaded. */
function addChat(fields: Fields, rights?: ChatPermission[]) {
  const chat = makeChat(fields);
  const roleId = uuidFromString(randomUuid());
  const { chats, chatRoles, chatMe } = client.world.tables;
  chats.setKey(idOf(chat), chat);
  // An empty list is truthy, so [] stores a role without rights, whereas leaving the argument out
  // stores no roles at all. The tests rely on this difference.
  if (rights) {
    chatRoles.setKey(idOf(chat), [create(ChatRoleSchema, { id: roleId, permissions: rights })]);
    chatMe.setKey(idOf(chat), create(ChatParticipantSchema, { roleIds: [roleId] }));
  }
  return chat;
}

test("channels are there for whoever may post, or when nobody knows yet", () => {
  const { POST_MESSAGES, KICK } = ChatPermission;
  const me = uuidFromString(client.selfId);
  const offers = (fields: Fields, rights?: ChatPermission[]) =>
    canPostTo({ chat: addChat(fields, rights) }, client.stores);
  // In order: a role with another right, a role with the right, roles not loaded, an owner whose
  // role grants nothing, and a group, where rights aren't asked for.
  expect([
    offers({ kind: ChatKind.CHANNEL }, [KICK]),
    offers({ kind: ChatKind.CHANNEL }, [POST_MESSAGES]),
    offers({ kind: ChatKind.CHANNEL }),
    offers({ kind: ChatKind.CHANNEL, ownerUserId: me }, []),
    offers({ kind: ChatKind.GROUP }, []),
  ]).toEqual([false, true, true, true, true]);
});

test.each([
  [[ChatPermission.MANAGE_TOPICS], ["Closed", "Hidden", "Open"]],
  [[], ["Open"]],
])("of a forum, closed topics are only for those who manage them", (rights, titles) => {
  const forum = addChat({ kind: ChatKind.FORUM }, rights);
  const topic = { kind: ChatKind.TOPIC, parentChatId: forum.id };
  addChat({ ...topic, title: "Open" });
  addChat({ ...topic, title: "Hidden", isHidden: true });
  addChat({ ...topic, title: "Closed", isClosed: true });
  // Its parent is a random forum, so it must be missing even for those who manage topics. The
  // others are added in reverse order of title, which shows that the result is sorted.
  addChat({ ...topic, title: "Elsewhere", parentChatId: uuidFromString(randomUuid()) });
  expect(forumTopicTargets(forum, client.stores).map(({ title }) => title)).toEqual(titles);
});

test("people are there until their account is deleted", () => {
  const offers = (deleted: boolean) =>
    canPostTo(
      { chat: makeChat({ kind: ChatKind.DIRECT }), peerUser: makeUser({ deleted }) },
      client.stores,
    );
  expect([offers(false), offers(true)]).toEqual([true, false]);
});

test("a search looks anywhere in a title", () => {
  // The query is trimmed to "aB" and case doesn't count, so it is found inside "Lab" and "ABBA".
  // The space within "a b" keeps that title out.
  const found = ["Lab notes", "ABBA", "a b"].filter((title) => titleMatches(title, " aB "));
  expect(found).toEqual(["Lab notes", "ABBA"]);
});
