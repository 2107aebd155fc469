/*
 * Talks to a running service over real sockets, frame by frame, to check what a connection does
 * with calls in order, broken rules, too much work and clients that fall silent. Most tests share
 * one service and one user, so what one of them stores is still there for the next, but each dials
 * its own socket and counts its stream ids from 1. Where silence is expected, a test makes one
 * more call and waits for its end: frames of a socket arrive in order, so a wrong one would have
 * come by then.
 */
import { once } from "node:events";
import {
  create,
  type DescMethod,
  fromBinary,
  type MessageInitShape,
  toBinary,
} from "@bufbuild/protobuf";
import {
  GetUserStateResponseSchema,
  SyncRequestSchema,
  SyncService,
} from "@proto/ulmera/v1/events/service_pb";
import { BotService } from "@proto/ulmera/v1/rpc/bot_pb";
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { HistoryDirection, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { type Frame, type FrameSchema, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { decodeFrame, encodeFrame, methodPath, WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { timelineStream, toStreamKey } from "@/wire/ids";
import { idText } from "../core/ids";
import { postMessage } from "../messages/post";
import { Scene } from "../messages/test-scene";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna" });
});
afterAll(() => service.stop());

const { getUserState, sync } = SyncService.method;
const dial = (protocol: string[] = [WSRPC_SUBPROTOCOL]) =>
  new WebSocket(new URL("ws", service.url), protocol);

/** A socket on which the test writes every frame itself. */
async function connect() {
  const socket = dial();
  const frames: Frame[] = [];
  // Listens before the socket is open, so that no frame can be missed.
  socket.on("message", (data: Buffer) => frames.push(decodeFrame(data) as Frame));
  await once(socket, "open");
  const send = (frame: MessageInitShape<typeof FrameSchema>) => socket.send(encodeFrame(frame));
  const open = (streamId: number, method: DescMethod | string, headers = {}) => {
    const path = typeof method === "string" ? method : methodPath(method);
    const authorization = `Bearer ${service.tokenOf(anna)}`;
    // The given headers come last, so a test can replace the token with a bad one.
    send({ streamId, kind: Kind.OPEN, method: path, headers: { authorization, ...headers } });
  };
  /** The frames of a call once it has ended. */
  const ended = (streamId: number) =>
    vi.waitFor(() => {
      const own = frames.filter((frame) => frame.streamId === streamId);
      // Tries again until the last frame of the call is its end. Anything that came behind the end
      // would keep this from passing.
      expect(own.at(-1)?.kind).toBe(Kind.END);
      return own;
    });
  return { socket, frames, send, open, ended };
}

test("a call is answered at its message, then ended", async () => {
  const { open, send, ended } = await connect();
  open(1, getUserState);
  // Without a payload this reads as a request whose fields are all unset. The client's side stays
  // open: the answer doesn't wait for it to close.
  send({ streamId: 1, kind: Kind.MSG });
  const [answer, end, ...more] = await ended(1);
  expect(answer?.kind).toBe(Kind.MSG);
  const state = fromBinary(GetUserStateResponseSchema, answer?.payload ?? new Uint8Array());
  expect(state.me?.displayName).toBe("Anna");
  expect(end?.status).toBeUndefined();
  expect(more).toEqual([]);
});

test("the events that a call causes come before its answer", async () => {
  const { open, send, ended, frames } = await connect();
  // Subscribing from the present cursors keeps older events out of the frames compared below.
  const { cursors } = await service.as(anna).sync.getUserState({});
  const subscribe = create(SyncRequestSchema, {
    kind: { case: "subscribe", value: { streams: cursors } },
  });
  open(1, sync);
  send({ streamId: 1, kind: Kind.MSG, payload: toBinary(SyncRequestSchema, subscribe) });
  const { upsertFolder } = ChatService.method;
  const folder = toBinary(upsertFolder.input, create(upsertFolder.input, { title: "Work" }));
  // Ids that clients open must be odd and higher than the last one, so 3 follows 1.
  open(3, upsertFolder);
  send({ streamId: 3, kind: Kind.MSG, payload: folder });
  await ended(3);
  expect(frames.map(({ streamId, kind }) => [streamId, kind])).toEqual([
    [1, Kind.MSG],
    [3, Kind.MSG],
    [3, Kind.END],
  ]);
  // The sync call stays open until the client closes its side, and then ends without a status, as
  // a success.
  send({ streamId: 1, kind: Kind.HALF_CLOSE });
  expect((await ended(1)).at(-1)?.status).toBeUndefined();
});

/**
 * What the case is called, what the client writes, and the code that the call must end with.
 */
const withoutAnswer: [string, (client: Awaited<ReturnType<typeof connect>>) => void, number][] = [
  ["a method that nobody knows", ({ open }) => open(1, "/ulmera.v1.rpc.NoService/Nothing"), 12],
  ["a token that is none", ({ open }) => open(1, getUserState, { authorization: "Bearer x" }), 16],
  ["a stream with such a token", ({ open }) => open(1, sync, { authorization: "Bearer x" }), 16],
  [
    "no request",
    ({ open, send }) => {
      open(1, getUserState);
      send({ streamId: 1, kind: Kind.HALF_CLOSE });
    },
    3,
  ],
  [
    "a request that can't be read",
    ({ open, send }) => {
      open(1, SyncService.method.getChatState);
      // A lone 255 announces a further byte that doesn't come, so it can't be parsed.
      send({ streamId: 1, kind: Kind.MSG, payload: Uint8Array.of(255) });
    },
    3,
  ],
];
test.each(withoutAnswer)("%s ends the call with a status", async (_, write, code) => {
  const client = await connect();
  write(client);
  const frames = await client.ended(1);
  // Comparing the whole list also shows that nothing was sent before the end.
  expect(frames.map(({ status }) => status?.code)).toEqual([code]);
});

test("while a call works, a second request or its deadline ends it", async () => {
  const { open, send, ended, frames } = await connect();
  // Keeps the calls below unanswered until `release()`; otherwise they could be done before the
  // second request or the deadline comes.
  const release = service.hold(getUserState);
  open(1, getUserState);
  send({ streamId: 1, kind: Kind.MSG });
  send({ streamId: 1, kind: Kind.MSG });
  open(3, getUserState, { "ws-timeout-ms": "20" });
  send({ streamId: 3, kind: Kind.MSG });
  expect((await ended(1)).map(({ status }) => status?.code)).toEqual([3]);
  expect((await ended(3)).map(({ status }) => status?.code)).toEqual([4]);
  // The late answers of calls 1 and 3 now meet lines that are over, which write nothing more.
  release();
  open(5, getUserState);
  send({ streamId: 5, kind: Kind.MSG });
  await ended(5);
  // One end each for calls 1 and 3, then the message and the end of call 5.
  expect(frames.length).toBe(4);
});

test("frames that break the rules, and calls that were given up, get no answer", async () => {
  const { socket, open, send, ended, frames } = await connect();
  const release = service.hold(getUserState);
  open(1, getUserState);
  send({ streamId: 1, kind: Kind.MSG });
  // Call 1 is forgotten at once, so its answer has nowhere to go when it is released.
  send({ streamId: 1, kind: Kind.RST });
  open(1, getUserState); // used before
  send({ streamId: 1, kind: Kind.MSG });
  open(2, getUserState); // even
  send({ streamId: 2, kind: Kind.MSG });
  send({ streamId: 9, kind: Kind.MSG }); // never opened
  socket.send("text");
  socket.send(Uint8Array.of(255, 255));
  open(11, getUserState, { long: "x".repeat(40_000) });
  send({ streamId: 11, kind: Kind.MSG });
  // Another method, as `getUserState` is still held. That 3 is answered after 11 also shows that
  // the frame with the long header wasn't taken: had it opened a call, 3 would be too low an id.
  open(3, BotService.method.getBotCursors);
  send({ streamId: 3, kind: Kind.MSG });
  await ended(3);
  release();
  open(5, getUserState);
  send({ streamId: 5, kind: Kind.MSG });
  await ended(5);
  // Two frames each for 3 and 5, and none for 1, 2, 9 or 11.
  expect(frames.map(({ streamId }) => streamId)).toEqual([3, 3, 5, 5]);
});

test("who opens calls and leaves them open gets no more than a page could need", async () => {
  const { open, send, ended } = await connect();
  // Has to equal `MOST_CALLS` of the connection. The loop opens 5001 calls with the ids 1, 3 …
  // 10001, and the last is one too many.
  const most = 5000;
  for (let index = 0; index <= most; index++) open(2 * index + 1, getUserState);
  const refused = 2 * most + 1;
  expect((await ended(refused)).map(({ status }) => status?.code)).toEqual([8]);
  // Giving up one call makes room for exactly one other.
  send({ streamId: 1, kind: Kind.RST });
  open(refused + 2, getUserState);
  send({ streamId: refused + 2, kind: Kind.MSG });
  expect((await ended(refused + 2)).at(-1)?.status).toBeUndefined();
});

test("whoever reads no answers gets no more of them, and the rest once they read again", async () => {
  const { timelineId } = new Scene(service).chat([anna]);
  // A hundred of these make an answer of about 3.3 million bytes, so two waiting answers already
  // exceed the 4 MiB at which the connection stops serving.
  const text = "x".repeat(32_768);
  service.engine.transact((tx) => {
    for (let index = 0; index < 100; index++) {
      postMessage(tx, idText(timelineId), anna.id, { text: { text } });
    }
  });
  const { getHistory } = TimelineService.method;
  const { socket, open, send, ended } = await connect();
  // From here on the client takes nothing from its socket, so the answers pile up on the service's
  // side.
  socket.pause();
  const request = create(getHistory.input, {
    timelineId,
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  const [count, payload] = [40, toBinary(getHistory.input, request)];
  for (let index = 0; index < count; index++) {
    open(2 * index + 1, getHistory);
    send({ streamId: 2 * index + 1, kind: Kind.MSG, payload });
  }
  const calls = () => service.calls(getHistory).length;
  // Makes sure that the work has begun; the upper bound below would hold just as well if nothing
  // had been served.
  await vi.waitFor(() => expect(calls()).toBeGreaterThan(0));
  // Somebody else is answered meanwhile, also when it could have gone on for long.
  for (let index = 0; index < 20; index++) {
    const other = await connect();
    other.open(1, getUserState);
    other.send({ streamId: 1, kind: Kind.MSG });
    await other.ended(1);
  }
  expect(calls()).toBeLessThan(count / 2);
  socket.resume();
  await ended(2 * count - 1);
  // Each request was held back and not dropped, and none ran twice.
  expect(calls()).toBe(count);
});

test("a page hears of its chats when it has tens of thousands of them", async () => {
  const { timelineId } = new Scene(service).chat([anna]);
  const { open, send, frames } = await connect();
  // One stream named 60,000 times: `fill` repeats the same object, so the request gets long
  // without as many chats.
  const streams = Array(60_000).fill({ stream: toStreamKey(timelineStream(idText(timelineId))) });
  const subscribe = { kind: { case: "subscribe", value: { streams } } } as const;
  open(1, sync);
  const payload = toBinary(SyncRequestSchema, create(SyncRequestSchema, subscribe));
  send({ streamId: 1, kind: Kind.MSG, payload });
  service.engine.transact((tx) => {
    postMessage(tx, idText(timelineId), anna.id, { text: { text: "hello" } });
  });
  await vi.waitFor(() => {
    const [message] = frames.filter(({ kind }) => kind === Kind.MSG);
    // Text lies in the payload as plain UTF-8, so it can be found without decoding. It must be in
    // the first message of the call.
    expect(Buffer.from(message?.payload ?? []).includes("hello")).toBe(true);
  });
});

test("a fault of the service ends the call with 13 and goes to the console", async () => {
  const { open, send, ended } = await connect();
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const fault = new Error("broken");
  // Throws just once, so the shared service works again for the tests that follow.
  vi.spyOn(service.engine, "transact").mockImplementationOnce(() => {
    throw fault;
  });
  open(1, getUserState);
  send({ streamId: 1, kind: Kind.MSG });
  // The error is no refusal and has no code of the database, which leaves 13.
  expect((await ended(1)).map(({ status }) => status?.code)).toEqual([13]);
  expect(log).toHaveBeenCalledWith(fault);
  log.mockRestore();
});

test("only clients that speak the protocol get a connection, and only with messages of a size", async () => {
  const stranger = dial([]);
  const [refusal] = await once(stranger, "error");
  expect(String(refusal)).toContain("400");
  const { socket } = await connect();
  // One byte more than 16 MiB; 1009 is the close code for a message that is too big.
  socket.send(new Uint8Array(16_777_217));
  const [code] = await once(socket, "close");
  expect(code).toBe(1009);
});

test("who leaves two pings without an answer is cut off", async () => {
  // Only intervals are faked; sockets and other timers go on in real time. It has to come before
  // the service starts, whose interval would otherwise run on the real clock.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const own = await startTestService();
  const [deaf, awake] = [false, true].map(
    (autoPong) => new WebSocket(new URL("ws", own.url), WSRPC_SUBPROTOCOL, { autoPong }),
  ) as [WebSocket, WebSocket];
  await Promise.all([once(deaf, "open"), once(awake, "open")]);
  for (let count = 0; count < 2; count++) {
    // Listens before the clock moves, so that neither ping is missed.
    const pinged = Promise.all([once(deaf, "ping"), once(awake, "ping")]);
    vi.advanceTimersByTime(30_000);
    await pinged;
    // What comes back on this connection tells that its answer has arrived.
    awake.ping();
    await once(awake, "pong");
  }
  const cut = once(deaf, "close");
  // The third interval finds two pings unanswered and cuts `deaf` off, while `awake`, which
  // answered both, stays.
  vi.advanceTimersByTime(30_000);
  await cut;
  expect(awake.readyState).toBe(WebSocket.OPEN);
  // Stops before the real timers return, so that the faked interval is cleared by its own
  // counterpart.
  await own.stop();
  vi.useRealTimers();
});
