import { once } from "node:events";
import { type DescMethod, fromBinary, type MessageInitShape } from "@bufbuild/protobuf";
import { GetUserStateResponseSchema, SyncService } from "@proto/ulmera/v1/events/service_pb";
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { DeviceService } from "@proto/ulmera/v1/rpc/device_pb";
import { type Frame, type FrameSchema, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { decodeFrame, encodeFrame, methodPath, WSRPC_SUBPROTOCOL } from "@/wire/frames";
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
  socket.on("message", (data: Buffer) => frames.push(decodeFrame(data) as Frame));
  await once(socket, "open");
  const send = (frame: MessageInitShape<typeof FrameSchema>) => socket.send(encodeFrame(frame));
  const open = (streamId: number, method: DescMethod | string, headers = {}) => {
    const path = typeof method === "string" ? method : methodPath(method);
    const authorization = `Bearer ${service.tokenOf(anna)}`;
    send({ streamId, kind: Kind.OPEN, method: path, headers: { authorization, ...headers } });
  };
  /** The frames of a call once it has ended. */
  const ended = (streamId: number) =>
    vi.waitFor(() => {
      const own = frames.filter((frame) => frame.streamId === streamId);
      expect(own.at(-1)?.kind).toBe(Kind.END);
      return own;
    });
  return { socket, frames, send, open, ended };
}

test("a call is answered at its message, then ended", async () => {
  const { open, send, ended } = await connect();
  open(1, getUserState);
  send({ streamId: 1, kind: Kind.MSG });
  const [answer, end, ...more] = await ended(1);
  expect(answer?.kind).toBe(Kind.MSG);
  const state = fromBinary(GetUserStateResponseSchema, answer?.payload ?? new Uint8Array());
  expect(state.me?.displayName).toBe("Anna");
  expect(end?.status).toBeUndefined();
  expect(more).toEqual([]);
});
