/*
 * Plays the ways into chats between several people against a running test service. Each person has
 * a World and zones of their own, and nothing flows between the worlds by itself: what one does
 * reaches another through the service's answers, or because the test hands it over. The sync
 * engine is replaced by a list of opened chats, which shows whether a call led the user into a
 * chat.
 */
import { create } from "@bufbuild/protobuf";
import { JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test } from "vitest";
import { uuidToString } from "@/schema/ids";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { deleteRow } from "../world/appliers/rows";
import { World } from "../world/world";
import { ChatsZone } from "./chats-zone";
import { InvitesZone } from "./invites-zone";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
beforeEach(async () => {
  // A new service for each test lets the handles be used again and keeps chats and invites apart.
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
});
// The result of stop is returned, so vitest waits for it before the next test starts.
afterEach(() => service.stop());

/** A person's zones and world, with a sync engine that only notes what it has opened. */
function zonesOf(user: TestUser) {
  const world = new World();
  const opened: string[] = [];
  // InvitesZone needs just openChat of the engine. ChatsZone asks for a wider type, hence the cast
  // to never below.
  const engine = { openChat: async (chatId: string) => void opened.push(chatId) };
  const { chat, invite } = service.as(user);
  return {
    world,
    opened,
    invites: new InvitesZone(world, invite, engine),
    chats: new ChatsZone(world, chat, engine as never),
  };
}

test("an invitation that was taken back disappears with its notification when it is accepted", async () => {
  const [host, guest] = [zonesOf(anna), zonesOf(oleg)];
  const chatId = await host.chats.create({ kind: "group", title: "Hikes" });
  const invite = await host.invites.inviteUser(chatId, oleg.id);
  const inviteId = uuidToString(invite.id) as string;
  // No stream runs here, so the guest learns of the invitation by hand.
  guest.invites.absorbInvite(invite);
  const { invites, notifications } = guest.world.tables;
  notifications.setKey("about it", create(NotificationSchema, { invite }));
  // A notification without an invite shows that dropping the invite removes just those that belong
  // to it.
  notifications.setKey("other", create(NotificationSchema));

  // The host takes the invitation back. The guest's world isn't told and still has it, until
  // accepting fails and the zone forgets it before passing the error on.
  await host.invites.decline(inviteId);
  expect(host.world.tables.invites.size).toBe(0);
  await expect(guest.invites.accept(inviteId)).rejects.toMatchObject({ scope: "notFound" });
  expect([invites.size, [...notifications.keys()]]).toEqual([0, ["other"]]);
});

test("a link that somebody took back before its answer came doesn't return with it", async () => {
  const { world, chats, invites } = zonesOf(anna);
  const chatId = await chats.create({ kind: "group", title: "Hikes" });
  const link = await invites.createChatLink(chatId);
  // The link is in the table already, as createChatLink absorbed it. After the deletion the same
  // record plays a late answer, and must not bring the row back.
  deleteRow(world.tables.invites, link.id);
  invites.absorbInvite(link);
  expect(world.tables.invites.size).toBe(0);
});

test("whoever accepts an invitation gets into the chat, whoever lets others in stays", async () => {
  const [host, guest] = [zonesOf(anna), zonesOf(oleg)];
  const chat = { kind: "group", title: "Hikes", handle: "hikes" } as const;
  const chatId = await host.chats.create({ ...chat, joinPolicy: JoinPolicy.REQUEST });
  const request = await guest.invites.requestJoin(chatId, "May I?");
  // Forgets what was opened while the chat was made, so that the list shows the effect of accept
  // alone.
  host.opened.length = 0;
  // The host lets somebody else in: the answer has no chat for the host, so accept gives null and
  // opens nothing.
  expect(await host.invites.accept(uuidToString(request.id) as string)).toBeNull();
  expect(host.opened).toEqual([]);

  const tom = await service.createUser({ name: "Tom", handle: "tomh" });
  const { id } = await host.invites.inviteUser(chatId, tom.id);
  const invited = zonesOf(tom);
  // Tom's world never saw the invitation; its id is enough. The chat is stored and opened before
  // accept resolves.
  expect(await invited.invites.accept(uuidToString(id) as string)).toBe(chatId);
  expect([invited.opened, invited.world.tables.chats.has(chatId)]).toEqual([[chatId], true]);
});

test.each([
  [JoinPolicy.OPEN, "in the chat"],
  [JoinPolicy.REQUEST, "waits"],
])("a link leads into the chat or to a request, by its join policy %i", async (joinPolicy, end) => {
  const [host, guest] = [zonesOf(anna), zonesOf(oleg)];
  const chatId = await host.chats.create({ kind: "group", title: "Hikes", joinPolicy });
  const { kind } = await host.invites.createChatLink(chatId, { usageLimit: 5 });
  // The kind of an invite is a oneof, so its case has to be checked before the secret can be read.
  const { secret = "" } = kind.case === "chatLink" ? kind.value : {};
  const preview = await guest.invites.previewLink(secret);
  // The host is the one participant. Looking at a link neither joins the chat nor stores it in the
  // guest's world.
  expect(preview.kind).toMatchObject({ case: "chat", value: { participantsCount: 1 } });
  expect(guest.world.tables.chats.size).toBe(0);

  const { pending, ...result } = await guest.invites.useChatLink(secret);
  const isInside = end === "in the chat";
  expect(result.chatId).toBe(isInside ? chatId : null);
  expect(guest.opened).toEqual(isInside ? [chatId] : []);
  expect(pending?.kind.case).toBe(isInside ? undefined : "chatJoinRequest");
  // A waiting request is kept among the guest's invites; joining at once leaves none there.
  expect(guest.world.tables.invites.size).toBe(isInside ? 0 : 1);
});

test("writing to somebody opens a chat, or asks him first", async () => {
  const { invites, world } = zonesOf(anna);
  const open = await invites.requestDm(oleg.id);
  expect(open.invite).toBeNull();
  // The chat is stored without being opened in the engine, unlike after accept or useChatLink.
  expect(world.tables.chats.has(open.chatId ?? "")).toBe(true);

  const emily = await service.createUser({ name: "Emily", handle: "emily" });
  // Emily takes direct messages from contacts, and Anna isn't one, so the same call ends in a
  // request.
  await service.as(emily).user.updateSettings({ privacyDm: PrivacyAudience.CONTACTS });
  const asked = await invites.requestDm(emily.id, "Hello");
  expect(asked).toMatchObject({ chatId: null, invite: { message: "Hello" } });
  // The request to Emily is the one invite: the chat with Oleg left none behind.
  expect([...world.tables.invites.values()]).toEqual([asked.invite]);
});
