/*
 * Follows one user through joining, leaving and joining a group again, against a real test
 * service. Anna acts only through the service, while Oleg has the engine and the world that are
 * looked at. Each step waits until its effect is in that world before the next begins, since
 * changes arrive there some time after the call has returned.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { createRpcClients } from "@/wire/rpc-clients";
import { createRpcTransport } from "@/wire/rpc-transport";
import type { WsTransport } from "@/wire/ws-transport";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { World } from "../world/world";
import { SyncEngine } from "./sync-engine";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
let transport: WsTransport;
let world: World;
let engine: SyncEngine;
beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  transport = createRpcTransport({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(oleg) },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
  });
  world = new World();
  // Opening the chat is left to this hook, and `join` below waits for what the opening brings.
  engine = new SyncEngine({
    world,
    sync: createRpcClients(transport).sync,
    hooks: { onMembershipGranted: (chatId) => void engine.openChat(chatId) },
  });
  await engine.start();
});
afterEach(async () => {
  await engine.stop();
  transport.close();
  await service.stop();
});

test("a group that was left stays away whatever happens there, and comes back whole", async () => {
  const { chat } = await service
    .as(anna)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" });
  const chatId = uuidToString(chat?.id) as string;
  const timelineId = uuidToString(chat?.timelineId) as string;
  const { chats, chatRoles, lastMessages, othersRead } = world.tables;
  const say = (text: string) =>
    service.as(anna).timeline.sendMessage({
      target: { to: { case: "timelineId", value: chat?.timelineId as Uuid } },
      randomId: uuidFromString(randomUuid()),
      text: { text },
    });
  // Waits for both the chat's roles and its timeline's read state, so that what is said next comes
  // to an open timeline. The second time, this is a real wait only if leaving took those rows
  // away.
  const join = async () => {
    await service.as(oleg).chat.joinChat({ chatId: chat?.id });
    await vi.waitFor(() => expect(chatRoles.has(chatId) && othersRead.has(timelineId)).toBe(true));
  };

  await join();
  await say("before");
  await vi.waitFor(() => expect(lastMessages.get(timelineId)?.text?.text).toBe("before"));
  await service.as(oleg).chat.leaveChat({ chatId: chat?.id });
  // Only from here on is Oleg's client out of the group too, so the next message and the new title
  // fall into his absence.
  await vi.waitFor(() => expect(chats.has(chatId)).toBe(false));
  await say("meanwhile");
  await service.as(anna).chat.updateChat({ chatId: chat?.id, title: "Long hikes" });
  // What is sent to the user's own chats arrives behind whatever else is on its way.
  await service.as(anna).invite.requestDm({ userId: uuidFromString(oleg.id) });
  await vi.waitFor(() => expect(chats.size).toBe(2));
  // Checked only after the new chat has arrived. Checked right after the title change, it would
  // pass even if a late event were about to bring the group back.
  expect([chats.has(chatId), lastMessages.has(timelineId)]).toEqual([false, false]);

  await join();
  await say("after");
  await vi.waitFor(() => expect(lastMessages.get(timelineId)?.text?.text).toBe("after"));
  // The title was changed while Oleg was out, so seeing it here shows that the chat came back with
  // its present state and not with the one he left.
  expect(chats.get(chatId)?.title).toBe("Long hikes");
});
