import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { authInterceptor } from "@/wire/interceptors/auth";
import { createRpcClients } from "@/wire/rpc-clients";
import { WsTransport } from "@/wire/ws-transport";
import { eventsDuring, makeCommunity, outcomeOf } from "../chats/test-tools";
import { idText } from "../core/ids";
import { to } from "../messages/test-scene";
import { TestReader } from "../sync/test-reader";
import { startTestService, type TestService, type TestUser } from "../testing";
import { adoptDemoBot } from "./demo-bot";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
});
afterAll(() => service.stop());

const bots = (user = anna) => service.as(user).bot;
const newBot = async (handle: string) => {
  const { bot, token } = await bots().createBot({ handle, displayName: "Weather" });
  return { botUserId: bot?.user?.id, token };
};

/** A program that has nothing but its token. */
function connect(token: string) {
  const transport = new WsTransport(new URL("ws", service.url.replace("http", "ws")).href, {
    interceptors: [authInterceptor({ getToken: () => token })],
    createSocket: (address) => new WebSocket(address, WSRPC_SUBPROTOCOL),
  });
  return { call: createRpcClients(transport), close: () => transport.close() };
}

test("a bot works with its token until that is replaced, and is gone when its owner deletes it", async () => {
  const { botUserId, token } = await newBot("WeatherBot");
  const chat = await makeCommunity(service, anna, [oleg]);
  await bots(oleg).addBotToChat({ botUserId, chatId: chat.id });
  await bots(oleg).addBotToChat({ botUserId, chatId: chat.id });
  const program = connect(token);
  const text = { text: "Rain at six" };
  const { message } = await program.call.timeline.sendMessage({ ...to(chat.timelineId), text });
  expect(message?.senderUserId).toEqual(botUserId);
  const cursor = new Uint8Array([1, 2]);
  await program.call.bot.commitBotCursors({ cursors: [{ streamKey: "user:", cursor }] });
  expect((await program.call.bot.getBotCursors({})).cursors).toMatchObject([{ cursor }]);

  const next = await bots().rotateBotToken({ botUserId });
  await expect(program.call.sync.getUserState({})).rejects.toThrow("session revoked");
  program.close();
  const { call, close } = connect(next.token);
  expect((await call.sync.getUserState({})).me).toMatchObject({ kind: UserKind.BOT });

  expect(await outcomeOf(bots(oleg).deleteBot({ botUserId }))).toBe("notFound");
  const told = await eventsDuring(service, chat, () => bots().deleteBot({ botUserId }));
  expect(told.map((event) => event.case)).toContain("participantLeft");
  await expect(call.sync.getUserState({})).rejects.toThrow("session revoked");
  close();
  expect((await bots().listMyBots({})).bots).toEqual([]);
  const { users } = await service.as(oleg).user.getUsers({ userIds: [botUserId ?? {}] });
  expect(users).toMatchObject([{ deleted: true, displayName: "" }]);
});

test("a bot's handle and commands follow their rules, and its chats know the commands", async () => {
  const create = (handle: string) => bots().createBot({ handle, displayName: "x" });
  expect(await outcomeOf(create("weather"))).toBe("validation");
  const { botUserId } = await newBot("rain_bot");
  expect(await outcomeOf(create("RAIN_BOT"))).toBe("handle/taken");
  const register = (...names: string[]) =>
    bots().registerBotCommands({ botUserId, commands: names.map((name) => ({ name })) });
  expect(await outcomeOf(register("Big"))).toBe("validation");
  await register("now", "later");
  const chat = await makeCommunity(service, oleg, [anna]);
  const chatId = chat.id;
  const commands = async () =>
    (await service.as(oleg).sync.getChatState({ chatId })).botCommands.map(({ name }) => name);
  await bots().addBotToChat({ botUserId, chatId });
  expect(await commands()).toEqual(["now", "later"]);
  const told = await eventsDuring(service, chat, () => register("now"));
  expect(told).toMatchObject([
    { case: "botCommandsUpdated", value: { commands: [{ name: "now" }] } },
  ]);
  const out = () => service.as(oleg).chat.kickParticipant({ chatId, userId: botUserId });
  expect((await eventsDuring(service, chat, out))[0]).toMatchObject({
    case: "botCommandsUpdated",
    value: { commands: [] },
  });
  expect(await commands()).toEqual([]);
  expect(await bots().listMyBots({})).toMatchObject({
    bots: [{ user: { handle: "rain_bot" }, commands: [{ name: "now" }] }],
  });
});

test("the demo bot answers words and presses in the language of whoever asks", async () => {
  const { botUserId } = await newBot("lamp_bot");
  service.engine.transact((tx) => adoptDemoBot(tx, idText(botUserId)));
  await service.as(oleg).user.updateSettings({ locale: "en" });
  const { chat } = await service.as(oleg).invite.requestDm({ userId: botUserId });
  const timelineId = chat?.timelineId;
  const { timeline, sync } = service.as(oleg);
  const ask = async (text: string) => {
    const { message } = await timeline.sendMessage({ ...to(timelineId), text: { text } });
    const anchorMsgId = message?.msgId;
    return (await timeline.getHistory({ timelineId, anchorMsgId, direction: 2 })).messages[0];
  };
  await ask("Hello!");
  const { replyKeyboard } = await sync.getChatState({ chatId: chat?.id });
  const [lamps = "", route = ""] = replyKeyboard?.rows[0]?.buttons ?? [];
  const { msgId, text } = (await ask(lamps)) ?? {};
  const press = (componentId: string, value?: string, id = msgId) =>
    timeline.submitInteraction({ timelineId, msgId: id, componentId, value });
  await press("lamp0");
  const lit = (await timeline.getHistory({ timelineId, direction: 1 })).messages.at(-1);
  expect([text?.text, lit?.text?.text].map((words) => words?.match(/💡/gu)?.length)).toEqual([
    1, 2,
  ]);
  expect(await outcomeOf(press("lamp9"))).toBe("validation");
  expect(await outcomeOf(press("lamp0", undefined, 99n))).toBe("timeline/messageNotFound");

  const reader = new TestReader(service, oleg);
  await press("route", "quay", (await ask(route))?.msgId);
  expect(reader.responses).toContainEqual(
    expect.objectContaining({
      case: "ephemeral",
      value: expect.objectContaining({
        kind: {
          case: "interactionAck",
          value: expect.objectContaining({ toast: expect.any(String) }),
        },
      }),
    }),
  );
  reader.close();
});
