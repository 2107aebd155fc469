/*
 * Drives a multiplexer over a fake socket and checks the frames it sends and how its calls end:
 * flow control in both directions, drops, aborted signals, a refused subprotocol and the limit on
 * frames before the opening.
 */
import { Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { expect, test } from "vitest";
import { FakeSocket } from "./testing/fake-socket";
import { WsMultiplexer } from "./ws-multiplexer";

/**
 * The window that calls get when no option sets another, in bytes.
 */
const window = 262_144;

function connect() {
  const socket = new FakeSocket();
  const multiplexer = new WsMultiplexer(socket);
  socket.open();
  return { socket, multiplexer };
}

test("messages wait for credit and the half-close waits for them", () => {
  const { socket, multiplexer } = connect();
  const stream = multiplexer.openStream("/a/B");
  // The first message leaves 1 byte of credit. That is enough for the 500 to go out whole, which
  // leaves −499, so the last one waits.
  for (const size of [window - 1, 500, 5]) stream.send(new Uint8Array(size));
  stream.closeSend();
  // Sent after the half-close, so it is discarded: only one more MSG appears below.
  stream.send(new Uint8Array(1));
  expect(socket.kinds).toEqual([Kind.OPEN, Kind.MSG, Kind.MSG]);
  // Brings the credit to exactly 0, which isn't enough; the one byte after it lets the waiting
  // message go, and then the half-close.
  socket.receive({ streamId: 1, kind: Kind.WINDOW_UPDATE, window: 499 });
  expect(socket.kinds).toHaveLength(3);
  socket.receive({ streamId: 1, kind: Kind.WINDOW_UPDATE, window: 1 });
  expect(socket.kinds.slice(3)).toEqual([Kind.MSG, Kind.HALF_CLOSE]);
});

test("unread messages may fill the window, and reading them gives credit", async () => {
  const { socket, multiplexer } = connect();
  const [read, unread] = [multiplexer.openStream("/a/B"), multiplexer.openStream("/a/B")];
  const receive = (streamId: number, size: number) =>
    socket.receive({ streamId, kind: Kind.MSG, payload: new Uint8Array(size) });
  socket.sent = [];

  receive(read.id, window / 2 - 1);
  receive(read.id, 7);
  await read.recv();
  // 131,071 bytes read are still below half the window. With the 7 of the next message it is
  // 131,078, all returned in one update.
  expect(socket.sent).toEqual([]);
  await read.recv();
  expect(socket.sent).toMatchObject([{ kind: Kind.WINDOW_UPDATE, window: window / 2 + 6 }]);

  receive(unread.id, window);
  // The window is full but not exceeded, so this byte is still taken. The next message finds
  // 262,145 bytes queued and resets the call.
  receive(unread.id, 1);
  expect(unread.isFinished).toBe(false);
  receive(unread.id, 1);
  expect(socket.sent.at(-1)).toMatchObject({ kind: Kind.RST, streamId: unread.id });
  // What was queued before the reset can still be read; the error comes after it.
  expect([(await unread.recv())?.length, (await unread.recv())?.length]).toEqual([window, 1]);
  await expect(unread.recv()).rejects.toMatchObject({
    code: 8,
    message: "receive buffer overflow",
  });
});

test("a drop is felt after what had arrived, and later calls fail under ids of their own", async () => {
  const { socket, multiplexer } = connect();
  let drops = 0;
  multiplexer.onDisconnect = () => drops++;
  const stream = multiplexer.openStream("/a/B");
  socket.receive({ streamId: 1, kind: Kind.MSG, payload: Uint8Array.of(1) });
  socket.onerror?.({});
  // The error event has ended the connection already, so the close event must not report a second
  // drop.
  socket.drop();
  expect(drops).toBe(1);
  expect(await stream.recv()).toEqual(Uint8Array.of(1));
  await expect(stream.recv()).rejects.toMatchObject({ code: 14, message: "connection lost" });
  const late = [multiplexer.openStream("/a/B"), multiplexer.openStream("/a/B")];
  expect(late.map(({ id, isFinished }) => [id, isFinished])).toEqual([
    [3, true],
    [5, true],
  ]);
});

// A reason that is no Error, such as the string here, is replaced by a fixed message. OPEN goes
// out before RST even though the signal was aborted beforehand.
test.each([
  ["already aborted", AbortSignal.abort("later"), 1, "request aborted"],
  ["with a reason", AbortSignal.abort(new Error("left the chat")), 1, "left the chat"],
])("a call whose signal is %s is opened and reset", async (_, signal, code, message) => {
  const { socket, multiplexer } = connect();
  const stream = multiplexer.openStream("/a/B", { signal });
  expect(socket.kinds).toEqual([Kind.OPEN, Kind.RST]);
  await expect(stream.recv()).rejects.toMatchObject({ code, message });
});

test("a server without the subprotocol is refused", async () => {
  const socket = new FakeSocket();
  socket.protocol = "";
  const multiplexer = new WsMultiplexer(socket);
  const stream = multiplexer.openStream("/a/B");
  socket.open();
  // The OPEN that was waiting is thrown away. The close code 1002 is refused by the fake socket,
  // as by browsers, hence 1000; likewise for 1011 in the next test.
  expect([socket.sent, socket.closedWith]).toEqual([[], 1000]);
  await expect(stream.recv()).rejects.toMatchObject({ code: 14 });
});

test("4 MiB of frames may wait for the socket to open", () => {
  const socket = new FakeSocket();
  // The huge window keeps flow control from holding the message back, so that only the limit on
  // waiting frames counts.
  const multiplexer = new WsMultiplexer(socket, { initialWindow: 2 ** 30 });
  const stream = multiplexer.openStream("");
  // OPEN takes 4 bytes here; a long message 9 more than its payload.
  stream.send(new Uint8Array(4_194_304 - 4 - 9));
  expect(stream.isFinished).toBe(false);
  // The limit is used up to the byte, so the 4 bytes of this OPEN end the whole connection, the
  // first call included.
  multiplexer.openStream("");
  expect([stream.isFinished, multiplexer.isClosed, socket.closedWith]).toEqual([true, true, 1000]);
});
