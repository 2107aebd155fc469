/*
 * Runs a real client core against a test service to see what becomes of a scheduled message that
 * is refused while its writer is busy with a draft. Boris schedules a message in Anna's group,
 * Anna forbids text, and the service's clock moves to the sending time. Both tests expect the
 * returned words on a line after his own, in the client's world and at the service alike.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind, FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { hourMs } from "@/lib/durations";
import { uuidToString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { ClientCore } from "../core/client-core";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let client: ClientCore;
let timelineId: string;
let chatId: Chat["id"];

beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { id, timelineId: uuid } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: id });
  [chatId, timelineId] = [id, uuidToString(uuid) as string];
  client = new ClientCore({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(boris) },
    // With a socket factory the core has no supervisor, so retrying the connection only makes the
    // transport look again.
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
  });
  await client.engine.start();
  const sendAtMs = service.clock.now() + hourMs;
  await client.zones.timeline.schedule({ timelineId, sendAtMs, text: text("See you there") });
});
// The client ends first, so that it doesn't meet a service that is already gone.
afterEach(async () => {
  client.end();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
});

const text = (words: string) => create(FormattedTextSchema, { text: words });
const write = (words: string) => client.zones.timeline.setDraft(timelineId, text(words));
const shown = () => client.world.tables.drafts.get(timelineId)?.text?.text;
const stored = async () => (await service.as(boris).sync.getUserState({})).myDrafts[0]?.text?.text;

/**
 * The ban has to stand before the clock moves: the hour added here is the one by which the message
 * was put off, so it falls due at once.
 */
async function refuse(): Promise<void> {
  const contentPolicy = { forbidden: [ContentKind.TEXT] };
  await service.as(anna).chat.updateChat({ chatId, contentPolicy });
  service.clock.advance(hourMs);
}

test("refused words are behind what their writer goes on writing", async () => {
  await write("Hel");
  await refuse();
  await write("Hello");
  await vi.waitFor(async () => expect(await stored()).toBe("Hello\nSee you there"));
  expect(shown()).toBe("Hello\nSee you there");
});

test("refused words are behind what their writer wrote without a line", async () => {
  // The line is cut only once the client's world holds the scheduled message.
  await vi.waitFor(() => expect(client.world.tables.scheduled.size).toBe(1));
  // Refusing comes before dropping, or the client could dial in again between the two.
  service.refuseSockets(true);
  service.dropSockets(boris);
  await write("Hello");
  await refuse();
  service.refuseSockets(false);
  client.retryConnection();
  // The draft has to wait for a new connection, hence 20 seconds in place of the short default.
  await vi.waitFor(async () => expect(await stored()).toBe("Hello\nSee you there"), 20_000);
  expect(shown()).toBe("Hello\nSee you there");
});
