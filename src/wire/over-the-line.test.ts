/*
 * Runs the client transport against a started test service over real sockets and with real timers.
 * Each test gets a new service, user and transport. The transport reads the token through a
 * closure, so what refresh stores there is what the next attempt sends. The tests cover an expired
 * token, a lost line and a packed answer.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { hourMs } from "@/lib/durations";
import { startTestService, type TestService, type TestUser } from "../../service/testing";
import { WSRPC_SUBPROTOCOL } from "./frames";
import { createRpcClients, type RpcClients } from "./rpc-clients";
import { createRpcTransport } from "./rpc-transport";
import type { WsTransport } from "./ws-transport";

const { getUserState } = SyncService.method;

let service: TestService;
let anna: TestUser;
let token: string;
let transport: WsTransport;
let rpc: RpcClients;
/**
 * The 20 ms keep the refresh running while the other refusals come in, so that they have one to
 * share.
 */
const refresh = vi.fn(async () => {
  await new Promise((resolve) => setTimeout(resolve, 20));
  token = service.tokenOf(anna);
  return true;
});

beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  token = service.tokenOf(anna);
  transport = createRpcTransport({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => token, refresh },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
  });
  rpc = createRpcClients(transport);
});
afterEach(async () => {
  transport.close();
  await service.stop();
});

const askTenTimes = () =>
  Promise.all(Array.from({ length: 10 }, async () => (await rpc.sync.getUserState({})).me?.handle));

test("ten calls that meet an expired token cause one refresh", async () => {
  service.clock.advance(hourMs);
  expect(await askTenTimes()).toEqual(Array(10).fill("anna"));
  expect(refresh).toHaveBeenCalledTimes(1);
});

test("calls whose line is lost before the answer are answered over the next one", async () => {
  const release = service.hold(getUserState);
  const answers = askTenTimes();
  // All ten must have reached the service before the sockets are dropped, or the count below would
  // not hold: ten lost and ten repeated make 20.
  await vi.waitFor(() => expect(service.calls(getUserState)).toHaveLength(10));
  service.dropSockets(anna);
  release();
  expect(await answers).toEqual(Array(10).fill("anna"));
  expect(service.calls(getUserState)).toHaveLength(20);
});

test("a large state comes packed, and whole", async () => {
  const { chat } = service.as(anna);
  // 60 descriptions of 1000 equal letters make a state that is large and packs well.
  for (let index = 0; index < 60; index++) {
    await chat.createChat({
      kind: ChatKind.GROUP,
      title: `Group ${index}`,
      about: "о".repeat(1000),
    });
  }
  let headers = {};
  const state = await rpc.sync.getUserState({}, { onHeader: (header) => (headers = header) });
  expect(headers).toEqual({ "ws-packing": "deflate-raw" });
  // The same state, asked for through the service's own test client, shows that unpacking lost
  // nothing.
  expect(state).toEqual(await service.as(anna).sync.getUserState({}));
});
