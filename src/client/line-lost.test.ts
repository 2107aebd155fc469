/*
 * Checks that a client recovers by itself after losing its connection, against a test service
 * reached over real sockets. Before each test, Anna gets a group chat and a client that has its
 * timeline open. The tests then cut the line, change something on either side, let sockets in
 * again, and wait until the client's window shows the expected texts.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { timelineStream } from "@/wire/ids";
import { StatusCode } from "@/wire/status-error";
import { Refusal } from "../../service/core/refusals";
import { startTestService, type TestService, type TestUser } from "../../service/testing";
import { ClientCore } from "./core/client-core";

let service: TestService;
let anna: TestUser;
let client: ClientCore;
let timelineId: string;
let chatId: string;
/**
 * The client asks for it through `getToken`, so a test changes the session by assigning here.
 */
let token: string;
/** The session is renewed when the test says so, as after a sleep. */
const onAuthLost = vi.fn();

beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  const { chat } = await service
    .as(anna)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" });
  const { id, timelineId: timelineUuid } = chat as Chat;
  [chatId, timelineId] = [id, timelineUuid].map(uuidToString) as [string, string];
  token = service.tokenOf(anna);
  // Replacing "http" also turns "https" into "wss", as the "s" stays in place.
  client = new ClientCore({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => token },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
    onAuthLost,
  });
  await client.engine.start();
  client.engine.showChat(chatId);
  await client.zones.timeline.open(timelineId);
});
afterEach(async () => {
  // The client goes first, so that it doesn't see the service's stop as one more lost line.
  client.end();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
  onAuthLost.mockClear();
});

const text = (words: string) => create(FormattedTextSchema, { text: words });
/**
 * Goes through the service directly, past the client under test, as if Anna wrote on another
 * device.
 */
const sayElsewhere = (words: string) =>
  service.as(anna).timeline.sendMessage({
    target: { to: { case: "timelineId", value: uuidFromString(timelineId) } },
    randomId: uuidFromString(randomUuid()),
    text: text(words),
  });
/**
 * Messages without text are left out; undefined means that the timeline has no window yet.
 */
const shown = () =>
  client.world.tables.windows
    .get(timelineId)
    ?.messages.flatMap((message) => message.text?.text ?? []);

test("what was written without a line goes out by itself, also with a token that expired", async () => {
  // Refusal comes before the drop: the other way round, the client could reconnect in between.
  service.refuseSockets(true);
  service.dropSockets();
  // Before anything is written: a call that waits for the line keeps the token it was made with.
  const goodToken = token;
  token = "expired";
  await client.zones.timeline.send({ target: { timelineId }, text: text("from the tunnel") });
  await client.zones.timeline.setDraft(timelineId, text("and then"));
  service.refuseSockets(false);
  await vi.waitFor(() => expect(onAuthLost).toHaveBeenCalled());
  // A refused session must not cost the message: it waits in the queue until the session is
  // renewed.
  expect(client.queue.pending.size).toBe(1);
  // The good token has to be in place before the client hears of the renewal, since it may ask for
  // one at once.
  token = goodToken;
  client.sessionRenewed();
  await vi.waitFor(() => expect(shown()).toEqual(["from the tunnel"]));
  expect(client.queue.pending.size).toBe(0);
  // The draft was written offline too, and has to arrive exactly once.
  expect(service.calls(TimelineService.method.setDraft)).toHaveLength(1);
});

test("an open chat is whole again after its place was lost and the first help failed", async () => {
  await sayElsewhere("before");
  // The client must have a place in the timeline before it can lose it.
  await vi.waitFor(() => expect(shown()).toEqual(["before"]));
  service.refuseSockets(true);
  service.dropSockets();
  await sayElsewhere("meanwhile");
  // With the log trimmed, the missed message can't simply be replayed from where the client
  // stopped.
  service.trimLog(timelineStream(timelineId));
  const error = new Refusal(StatusCode.Unknown, "made to fail by the test");
  // Set while sockets are still refused, so that the client's first request for the state is the
  // one that fails. Only a further attempt can bring "meanwhile".
  service.failNext(SyncService.method.getTimelineState, { error });
  service.refuseSockets(false);
  await vi.waitFor(() => expect(shown()).toEqual(["before", "meanwhile"]));
  // Catching up once isn't enough: later messages have to arrive live again, without gaps or
  // repeats.
  await sayElsewhere("after");
  await vi.waitFor(() => expect(shown()).toEqual(["before", "meanwhile", "after"]));
});
