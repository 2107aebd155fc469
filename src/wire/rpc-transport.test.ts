/*
 * Drives the whole client stack, from the service clients down to the frames, against fake sockets
 * and a fake clock. The connect helper plays the server: it collects the opened calls and ends
 * each with the code that the test picks. Tests open or drop the sockets by hand and advance the
 * clock by exact amounts, so they can tell when a refresh, a repeat or a new connection happens.
 */
import { create, toBinary } from "@bufbuild/protobuf";
import { AnySchema, anyPack } from "@bufbuild/protobuf/wkt";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { SyncResponseSchema } from "@proto/ulmera/v1/events/service_pb";
import { type Frame, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TelemetrySink } from "@/telemetry/operations";
import { randomUuid, uuidFromString } from "./ids";
import { createRpcClients } from "./rpc-clients";
import { createRpcTransport, type RpcTransportOptions } from "./rpc-transport";
import { FakeSocket } from "./testing/fake-socket";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Gets the bare method name, such as JoinChat, and the headers of one attempt, and returns its
 * status code; 0 is success.
 */
type Answer = (call: { method: string; headers: Record<string, string> }) => number;

/** Clients on a line whose server answers each call with the status code that the test chooses. */
function connect(answer: Answer, options: Partial<RpcTransportOptions> = {}) {
  // One socket for each connection, in the order they were made. The first is there as soon as
  // connect returns, but it stays closed until the test opens it.
  const sockets: FakeSocket[] = [];
  const opens: Frame[] = [];
  const createSocket = () => {
    const socket = new FakeSocket();
    socket.onFrame = (frame) => {
      // The line itself asks for a method that nobody has.
      if (frame.kind === Kind.OPEN && frame.method !== "/") opens.push(frame);
      // The line's own question was not collected above, so its half-close finds no call here and
      // goes unanswered.
      const call = opens.find(({ streamId }) => streamId === frame.streamId);
      if (frame.kind !== Kind.HALF_CLOSE || !call) return;
      const code = answer({ method: call.method.split("/").at(-1) ?? "", headers: call.headers });
      // The answer comes in a microtask, after the client has finished sending, and not in the
      // middle of it. On success the payload is empty, which protobuf reads as a message with
      // default fields.
      queueMicrotask(() => socket.end(frame.streamId, code, code ? undefined : new Uint8Array()));
    };
    sockets.push(socket);
    return socket;
  };
  const auth = { getToken: () => "old" };
  // The options come last, so a test that passes auth replaces the default one as a whole.
  const transport = createRpcTransport({ url: "ws://service", auth, createSocket, ...options });
  return { transport, rpc: createRpcClients(transport), sockets, opens };
}

const randomId = () => uuidFromString(randomUuid());

test("calls that are refused together cause one refresh and are repeated with the new token", async () => {
  let token = "old";
  const refresh = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    token = "new";
    return true;
  });
  const onAuthLost = vi.fn();
  const { rpc, sockets } = connect(
    ({ headers, method }) =>
      headers.authorization === "Bearer new" && method !== "JoinChat" ? 0 : 16,
    { auth: { getToken: () => token, refresh }, onAuthLost },
  );
  sockets[0]?.open();
  const calls = Array.from({ length: 10 }, () => rpc.timeline.getHistory({}));
  // Catching at once turns the error into a value; otherwise the rejection would count as
  // unhandled while the test still waits for the other calls.
  const refused = rpc.chat.joinChat({}).catch((error) => error);
  // Exactly the length of the refresh: the eleven refused calls wait for it and are then sent
  // again.
  await vi.advanceTimersByTimeAsync(50);
  expect(await Promise.all(calls)).toHaveLength(10);
  expect(refresh).toHaveBeenCalledTimes(1);
  // Refused with the new token too: final, but no word about the session.
  expect(await refused).toMatchObject({ code: 16 });
  expect(onAuthLost).not.toHaveBeenCalled();
});

test("a session is lost when no new token can be had, or at once when the server ended it", async () => {
  const onAuthLost = vi.fn();
  const refresh = vi.fn(async () => false);
  const { rpc, sockets } = connect(() => 16, {
    auth: { getToken: () => "old", refresh },
    onAuthLost,
  });
  const [socket] = sockets;
  socket?.open();
  await expect(rpc.chat.joinChat({})).rejects.toMatchObject({ code: 16 });
  expect(onAuthLost.mock.lastCall).toEqual(["rejected", ""]);

  // A refusal with this detail says that the session is over. The code is 16 as before, but no
  // refresh is tried: the count below is still the one from the first half.
  const revoked = create(DomainErrorSchema, {
    detail: { case: "auth", value: { kind: { case: "sessionRevoked", value: {} } } },
  });
  const details = [toBinary(AnySchema, anyPack(DomainErrorSchema, revoked))];
  if (socket) {
    socket.onFrame = ({ kind, streamId }) => {
      if (kind === Kind.HALF_CLOSE) {
        socket.receive({ streamId, kind: Kind.END, status: { code: 16, details } });
      }
    };
  }
  await expect(rpc.chat.joinChat({})).rejects.toMatchObject({ code: 16 });
  expect(onAuthLost.mock.lastCall).toEqual(["revoked", ""]);
  expect(refresh).toHaveBeenCalledTimes(1);
});

type Clients = ReturnType<typeof connect>["rpc"];

// The numbers are the status code and the expected tries. 14 and 4 may be repeated, 5 is an answer
// and final. JoinChat is no reading name and carries no random id, so it gets one try even with
// 14.
test.each<[string, (rpc: Clients) => Promise<unknown>, number, number]>([
  ["reads", (rpc) => rpc.timeline.getHistory({}), 14, 4],
  ["sends with a random id", (rpc) => rpc.timeline.sendMessage({ randomId: randomId() }), 4, 4],
  ["joins", (rpc) => rpc.chat.joinChat({}), 14, 1],
  ["reads what is missing", (rpc) => rpc.timeline.getHistory({}), 5, 1],
])("a call that %s and fails with its code is tried so often", async (_, call, code, tries) => {
  const { rpc, sockets, opens } = connect(() => code);
  sockets[0]?.open();
  const failure = call(rpc).catch((error) => error);
  const triesAfter: number[] = [];
  // The clock stands at 0, 399, 400, 1600, 4599 and 4600 ms. With delays of 400, 1200 and 3000 ms
  // the repeats are due at 400, 1600 and 4600, so two of the steps stop 1 ms early.
  for (const wait of [0, 399, 1, 1200, 2999, 1]) {
    await vi.advanceTimersByTimeAsync(wait);
    triesAfter.push(opens.length);
  }
  expect(triesAfter).toEqual([1, 1, 2, 3, 3, 4].map((most) => Math.min(most, tries)));
  expect(await failure).toMatchObject({ code });
});

test("an end without an answer fails the call", async () => {
  // This answer is not used: the handler below replaces it and ends the call without even an empty
  // payload, so there is nothing to return.
  const { rpc, sockets } = connect(() => 0);
  const [socket] = sockets;
  if (socket)
    socket.onFrame = ({ kind, streamId }) => kind === Kind.HALF_CLOSE && socket.end(streamId);
  socket?.open();
  await expect(rpc.chat.joinChat({})).rejects.toThrow(
    "ulmera.v1.rpc.ChatService.JoinChat: server closed stream without a response",
  );
});

test("too much to send while offline fails those calls, and the next call connects anew", async () => {
  const { rpc, transport, sockets } = connect(() => 0);
  const text = "x".repeat(3_000_000);
  // UpdateChat is not repeated, so the error comes through at once. A call that may be repeated
  // would wait here for a clock that nobody advances.
  const lost = [1, 2].map(() => rpc.chat.updateChat({ title: text }).catch((error) => error));
  expect(await Promise.all(lost)).toMatchObject([{ code: 14 }, { code: 14 }]);
  const next = rpc.chat.joinChat({});
  sockets[1]?.open();
  await next;
  transport.close();
  // After close a call fails as cancelled and makes no connection: there are still two sockets.
  await expect(rpc.chat.joinChat({})).rejects.toMatchObject({ code: 1 });
  expect(sockets).toHaveLength(2);
});

test("after a drop a new connection is made, sooner after a success than after failures", async () => {
  // Fixes the random part of the waits just below its upper end, so that they can be checked to
  // the millisecond.
  vi.spyOn(Math, "random").mockReturnValue(0.999_999);
  const { sockets } = connect(() => 0);
  // The wait doubles from 500 ms with each failure and stays at 10,000, where doubling would give
  // 16,000.
  const waits = [500, 1000, 2000, 4000, 8000, 10_000, 10_000];
  for (const [index, wait] of waits.entries()) {
    sockets[index]?.drop();
    await vi.advanceTimersByTimeAsync(wait - 1);
    expect(sockets).toHaveLength(index + 1);
    await vi.advanceTimersByTimeAsync(1);
    expect(sockets).toHaveLength(index + 2);
  }
  // An opened connection starts the count again, so the next wait is 500 ms. That makes nine
  // sockets: the first, seven after failures and this one.
  sockets.at(-1)?.open();
  sockets.at(-1)?.drop();
  await vi.advanceTimersByTimeAsync(500);
  expect(sockets).toHaveLength(waits.length + 2);
});

test("a stream carries requests and responses until its reader stops", async () => {
  const { rpc, sockets } = connect(() => 0);
  const [socket] = sockets;
  socket?.open();
  async function* requests() {
    yield { kind: { case: "subscribe", value: {} } } as const;
    // Keeps the request side open, so the client has no reason to send a half-close.
    await new Promise(() => {});
  }
  const events: unknown[] = [];
  const payload = toBinary(SyncResponseSchema, create(SyncResponseSchema));
  const reading = (async () => {
    for await (const response of rpc.sync.sync(requests())) {
      events.push(response.$typeName);
      if (events.length === 2) break;
    }
  })();
  // Lets the stream open before responses arrive for it.
  await vi.advanceTimersByTimeAsync(0);
  for (let count = 0; count < 2; count++) {
    socket?.receive({ streamId: 1, kind: Kind.MSG, payload });
  }
  await reading;
  expect(events).toEqual(Array(2).fill("ulmera.v1.events.SyncResponse"));
  const kinds = socket?.sent.flatMap(({ streamId, kind }) => (streamId === 1 ? kind : []));
  // Leaving the loop after two events resets the stream. Other streams are filtered out, as the
  // line may send its own question.
  expect(kinds).toEqual([Kind.OPEN, Kind.MSG, Kind.RST]);
});

test("what the requests of a stream throw reaches the reader of its responses", async () => {
  const { rpc, sockets } = connect(() => 0);
  sockets[0]?.open();
  // biome-ignore lint/correctness/useYield: it fails before the first request
  async function* requests(): AsyncGenerator<object> {
    throw new Error("no cursors");
  }
  // Nothing runs before next is called: only then is the stream opened and the requests are read.
  const responses = rpc.sync.sync(requests())[Symbol.asyncIterator]();
  await expect(responses.next()).rejects.toThrow("no cursors");
});

/** Writes down operations as "outcome name < parent". */
function recordOperations() {
  const lines: string[] = [];
  const names: (string | undefined)[] = [];
  // The place in the list of names becomes the span id: the first operation gets 0000000000000001.
  // So nameOf can find the parent's name from the header alone.
  const traceparentOf = (index: number) =>
    `00-${"a".repeat(32)}-${String(index + 1).padStart(16, "0")}-01`;
  const nameOf = (carrier?: { traceparent?: string }) =>
    names.find((_, index) => traceparentOf(index) === carrier?.traceparent) ?? "none";
  const telemetry: TelemetrySink = {
    start: (name, _, parent) => {
      // push returns the new length, so one less is the place of the name just added.
      const context = { traceparent: traceparentOf(names.push(name) - 1) };
      return { context, end: (outcome) => lines.push(`${outcome} ${name} < ${nameOf(parent)}`) };
    },
    event: (name, attributes) => lines.push(`${name} ${JSON.stringify(attributes)}`),
    state: () => () => {},
  };
  return { telemetry, lines, nameOf };
}

test("a call is one operation around its attempts, and the server sees the attempt", async () => {
  const { telemetry, lines, nameOf } = recordOperations();
  const codes = [14, 0];
  const { rpc, sockets, opens } = connect(() => codes.shift() ?? 0, { telemetry });
  sockets[0]?.open();
  const call = rpc.news.getNews({});
  await vi.advanceTimersByTimeAsync(400);
  await call;
  const [whole, attempt] = ["rpc.", "rpc.attempt."].map(
    (part) => `${part}ulmera.v1.news.NewsService/GetNews`,
  );
  // Attempts end before the call around them, so the whole comes last, and it is ok although its
  // first attempt failed.
  expect(lines).toEqual([
    `error ${attempt} < ${whole}`,
    `ok ${attempt} < ${whole}`,
    `ok ${whole} < none`,
  ]);
  // The inner span overwrites the traceparent of the outer one, so each request names its attempt
  // as the parent.
  expect(opens.map(({ headers }) => nameOf(headers))).toEqual([attempt, attempt]);
});

test("an aborted stream is recorded as cancelled", async () => {
  const { telemetry, lines } = recordOperations();
  const { rpc, sockets } = connect(() => 0, { telemetry });
  sockets[0]?.open();
  const controller = new AbortController();
  async function* requests() {
    await new Promise(() => {});
  }
  const responses = rpc.sync.sync(requests(), { signal: controller.signal });
  const reading = responses[Symbol.asyncIterator]().next();
  // The stream must be open before the abort, or the test would not show what happens to a running
  // one.
  await vi.advanceTimersByTimeAsync(0);
  controller.abort();
  await expect(reading).rejects.toMatchObject({ code: 1 });
  // Two, because the call and its attempt are recorded separately and both listen to the signal.
  expect(lines.filter((line) => line.startsWith("cancelled"))).toHaveLength(2);
  expect(lines).toContain('rpc.stream.closed {"messages":0,"complete":false}');
});
