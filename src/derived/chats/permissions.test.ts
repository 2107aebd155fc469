/*
 * Fills the tables of a test client and checks what `chatPermissions` derives from them.
 * `addForum` writes the chat, its roles and the user's own membership, which are the rows that the
 * derivation reads. The result comes through the client in `clientAtom`, so a new client is made
 * before each test and the atom is emptied after it.
 */
import { create } from "@bufbuild/protobuf";
import {
  ChatKind,
  ChatParticipantSchema,
  ChatPermission,
  ChatRoleSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { afterEach, beforeEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { chatPermissions, DEFAULT_CHAT_PERMISSIONS } from "./permissions";

const { KICK, MANAGE_TOPICS, PIN_MESSAGES, POST_MESSAGES } = ChatPermission;
const ownerId = randomUuid();

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => clientAtom.set(null));

/** A forum in which the user holds one role for each list of rights. */
function addForum(rights: ChatPermission[][], owner = ownerId): string {
  const { tables } = client.world;
  const chatId = client.addChat({ kind: ChatKind.FORUM, ownerUserId: uuidFromString(owner) });
  // The first role, with KICK, is one that the user doesn't hold: if rights were taken from all
  // roles of the chat, KICK would show up in the results.
  const roles = [[KICK], ...rights].map((permissions) =>
    create(ChatRoleSchema, { id: uuidFromString(randomUuid()), permissions }),
  );
  // Leaves out the KICK role and adds an id that no role of the chat has, which must give no right
  // and no error.
  const ofUser = [...roles.slice(1).map(({ id }) => id), uuidFromString(randomUuid())];
  tables.chatRoles.setKey(chatId, roles);
  tables.chatMe.setKey(
    chatId,
    create(ChatParticipantSchema, { roleIds: ofUser.filter((id) => id !== undefined) }),
  );
  return chatId;
}

test.each<[string, ChatPermission[][], string]>([
  ["nothing", [], "- owner:no other:no manages:no"],
  ["a harmless right", [[PIN_MESSAGES]], "PIN_MESSAGES owner:no other:yes manages:no"],
  [
    "two roles",
    [[PIN_MESSAGES], [MANAGE_TOPICS]],
    "PIN_MESSAGES,MANAGE_TOPICS owner:no other:yes manages:yes",
  ],
])("a member with %s", (_, rights, expected) => {
  const forumId = addForum(rights);
  // The user owns the topic but not its forum. Both must give the same answers, as owner and roles
  // are read from the parent chat.
  const topicId = client.addChat({
    kind: ChatKind.TOPIC,
    parentChatId: uuidFromString(forumId),
    ownerUserId: uuidFromString(client.selfId),
  });
  for (const chatId of [forumId, topicId]) {
    const { can, canActOn, canManageAnything, isOwner } = chatPermissions(chatId).get();
    const held = [PIN_MESSAGES, MANAGE_TOPICS, POST_MESSAGES, KICK].filter(can);
    const yes = (is: boolean) => (is ? "yes" : "no");
    const names = held.map((right) => ChatPermission[right]).join() || "-";
    // Ids are only compared as strings here, so "other" needn't be a UUID.
    const acts = `owner:${yes(canActOn(ownerId))} other:${yes(canActOn("other"))}`;
    expect(`${names} ${acts} manages:${yes(canManageAnything)}`).toBe(expected);
    expect(isOwner).toBe(false);
  }
});

test("the owner may do everything but act on themselves", () => {
  const { can, canActOn, canManageAnything } = chatPermissions(addForum([], client.selfId)).get();
  expect([can(POST_MESSAGES), canManageAnything]).toEqual([true, true]);
  expect([canActOn("other"), canActOn(client.selfId)]).toEqual([true, false]);
});

test("rights go with their role, and with the client", () => {
  const chatId = addForum([[PIN_MESSAGES]]);
  const permissions = chatPermissions(chatId);
  const before = permissions.get();
  // The same object comes back while no table has changed.
  expect(permissions.get()).toBe(before);
  // The member row still names the role, but without the role itself its id grants nothing.
  client.world.tables.chatRoles.setKey(chatId, []);
  expect(permissions.get().can(PIN_MESSAGES)).toBe(false);
  expect(chatPermissions(null).get()).toBe(DEFAULT_CHAT_PERMISSIONS);
  clientAtom.set(null);
  expect(chatPermissions(chatId).get()).toBe(DEFAULT_CHAT_PERMISSIONS);
});
