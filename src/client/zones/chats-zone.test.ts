/*
 * Drives ChatsZone against a test service that is started anew for each test, and checks what the
 * zone leaves in the world's tables. Most tests give the zone a stub engine that only notes which
 * chats were opened. The last one uses a whole ClientCore over a WebSocket, because it needs real
 * events and message windows.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { ClientCore } from "../core/client-core";
import { World } from "../world/world";
import { ChatsZone } from "./chats-zone";
import { MediaZone } from "./media-zone";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
// Each test has a service of its own, so handles such as "anna" and "hikes" can be taken again.
beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
});
afterEach(() => service.stop());

/** A person's zone and world, with a sync engine that only notes what it has opened. */
function zoneOf(user: TestUser) {
  const world = new World();
  world.selfId.set(user.id);
  const opened: string[] = [];
  const engine = {
    async openChat(chatId: string) {
      // The pause shows up a missing await: if create or join didn't wait for openChat, the list
      // of opened chats would still be empty when a test looks at it.
      await new Promise((resolve) => setTimeout(resolve, 5));
      opened.push(chatId);
    },
  };
  // The stub has nothing but openChat, hence the cast. Leaving, deleting, showing or hiding a chat
  // calls other engine methods and would throw with this zone.
  const chats = new ChatsZone(world, service.as(user).chat, engine as ClientCore["engine"]);
  return { world, opened, chats };
}

test("a new or joined chat is followed by the time the call is done, a new topic later", async () => {
  const owner = zoneOf(anna);
  const forumId = await owner.chats.create({
    kind: "forum",
    title: "Workshop",
    handle: "workshop",
  });
  expect(owner.opened).toEqual([forumId]);
  const topicId = await owner.chats.createTopic(forumId, "Tools", 0xff8800);
  // The topic is in the world at once, but createTopic itself opens nothing, so only the forum is
  // noted.
  expect(owner.opened).toEqual([forumId]);
  expect(owner.world.tables.chats.get(topicId)).toMatchObject({
    title: "Tools",
    iconColor: 0xff8800,
  });

  const guest = zoneOf(oleg);
  await guest.chats.join(forumId);
  expect(guest.opened).toEqual([forumId]);
  expect(uuidToString(guest.world.tables.chatMe.get(forumId)?.userId)).toBe(oleg.id);
});

test("a search brings only the user's own chats into the list, and pictures of all", async () => {
  const { chats, world } = zoneOf(anna);
  // The upload uses the same world as the chats zone, because create turns the file id into a
  // reference by way of that world.
  const media = new MediaZone(world, service.as(anna).media);
  const picture = { blob: new Blob(["not really"]), mime: "image/png", fileName: "hill.png" };
  const avatarFileId = uuidToString((await media.upload(picture)).id) as string;
  await chats.create({ kind: "group", title: "Weekend hikes", handle: "hikes", avatarFileId });

  const finder = zoneOf(oleg);
  const ownId = await finder.chats.create({ kind: "group", title: "Hikes with Oleg" });
  // Clearing the table makes Oleg's own chat unknown, so only its membership mark can bring it
  // back.
  finder.world.tables.chats.clear();
  const { hits } = await finder.chats.search("hikes");
  expect(hits).toHaveLength(2);
  // There are two hits, but Anna's group is neither Oleg's nor known to him, so it stays out of
  // the table.
  expect([...finder.world.tables.chats.keys()]).toEqual([ownId]);
  // Its picture is stored all the same: files are kept for all hits, not just for stored chats.
  expect(finder.world.tables.files.get(avatarFileId)?.accessToken).toHaveLength(32);
});

test("the first page of members begins the list anew, further pages add who is missing", async () => {
  const { chats, world } = zoneOf(anna);
  const chatId = await chats.create({ kind: "group", title: "Hikes", handle: "hikes" });
  await zoneOf(oleg).chats.join(chatId);
  await zoneOf(await service.createUser({ name: "Tom", handle: "tomh" })).chats.join(chatId);
  const members = () =>
    world.tables.participants.get(chatId)?.map(({ userId }) => uuidToString(userId));

  const first = await chats.listParticipants(chatId, undefined, 2);
  const begin = members();
  expect(begin).toHaveLength(2);
  // Three members at two a page leave one for the second page. Asking for that page twice must not
  // list its member twice.
  for (let repeat = 0; repeat < 2; repeat++) {
    await chats.listParticipants(chatId, first.page?.nextCursor, 2);
    expect(new Set(members()).size).toBe(3);
    // The set shows that three different people are there, the length that none of them is
    // doubled.
    expect(members()).toHaveLength(3);
  }
  // Without a cursor the list starts over, so the third member is gone again.
  await chats.listParticipants(chatId, undefined, 2);
  expect(members()).toEqual(begin);
});

test("a changed role keeps its place, and whoever takes one has it at once", async () => {
  const { chats, world } = zoneOf(anna);
  const chatId = await chats.create({ kind: "group", title: "Hikes" });
  world.tables.chatRoles.setKey(chatId, []);
  const role = { color: 1, permissions: [ChatPermission.KICK] };
  const guideId = await chats.upsertRole(chatId, { ...role, name: "Guide" });
  const cookId = await chats.upsertRole(chatId, { ...role, name: "Cook" });
  // With a role id this changes the stored role, which must keep its first place under its new
  // name.
  await chats.upsertRole(chatId, { ...role, roleId: guideId, name: "Leader" });
  const names = () => world.tables.chatRoles.get(chatId)?.map(({ name }) => name);
  expect(names()).toEqual(["Leader", "Cook"]);

  await chats.assignRoles(chatId, anna.id, [cookId]);
  const me = world.tables.chatMe.get(chatId);
  expect(me?.roleIds.map(uuidToString)).toEqual([cookId]);
  // The chat had no list of members yet, so assigning the roles begins one with this person alone,
  // the same row as in chatMe.
  expect(world.tables.participants.get(chatId)).toEqual([me]);
  await chats.deleteRole(chatId, guideId);
  expect(names()).toEqual(["Cook"]);
});

test("who leaves a chat and joins again sees its messages and gets new ones", async () => {
  const chatId = await zoneOf(anna).chats.create({
    kind: "group",
    title: "Hikes",
    handle: "hikes",
  });
  const client = new ClientCore({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(oleg) },
    // The hook is given only the url, so the subprotocol has to be named here.
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
  });
  await client.engine.start();
  const { world } = client;
  const { chats, timeline } = client.zones;
  const expected: string[] = [];
  // From the second round on, the earlier texts have to come back from the chat's history, while
  // the newest one arrives after the window is open. That tests both ways in each later round.
  for (const text of ["first", "second", "third"]) {
    await chats.join(chatId);
    // Read again in each round, because leaving has removed the chat's row.
    const timelineId = uuidToString(world.tables.chats.get(chatId)?.timelineId) as string;
    await timeline.open(timelineId, { toTail: true });
    await service.as(anna).timeline.sendMessage({
      target: { to: { case: "timelineId", value: uuidFromString(timelineId) } },
      randomId: uuidFromString(randomUuid()),
      text: { text },
    });
    expected.push(text);
    await vi.waitFor(() => {
      const messages = world.tables.windows.get(timelineId)?.messages ?? [];
      expect(messages.flatMap((message) => message.text?.text ?? [])).toEqual(expected);
    });
    await chats.leave(chatId);
    // Both the chat and the window of its timeline must be gone, so that the next join starts from
    // nothing.
    expect([world.tables.chats.has(chatId), world.tables.windows.has(timelineId)]).toEqual([
      false,
      false,
    ]);
  }
  // The client ends before afterEach stops the service that it is connected to.
  client.end();
});
