/*
 * Checks when the RPC log is on and what it prints. The flag and the storage are stubbed for each
 * case and console.info is replaced by a spy; the hook after each test puts them back, so that no
 * case decides for the next.
 */
import { create } from "@bufbuild/protobuf";
import {
  BotService,
  CreateBotRequestSchema,
  CreateBotResponseSchema,
} from "@proto/ulmera/v1/rpc/bot_pb";
import { afterEach, expect, test, vi } from "vitest";
import { isRpcLogEnabled, rpcLogInterceptor } from "./rpc-log";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// Only a real boolean flag decides: the string "true" falls through to the stored key, and "0"
// there means off.
test.each([
  [undefined, null, false],
  [undefined, "1", true],
  [false, "1", false],
  [true, "0", true],
  ["true", "0", false],
])("with the flag %s and the key %s the log is on: %s", (flag, key, isOn) => {
  vi.stubGlobal("__ULMERA_RPC_LOG__", flag);
  vi.stubGlobal("localStorage", { getItem: () => key });
  expect(isRpcLogEnabled()).toBe(isOn);
});

test("the log shows what was asked and answered, but no token", async () => {
  vi.stubGlobal("__ULMERA_RPC_LOG__", true);
  const info = vi.spyOn(console, "info").mockReturnValue();
  const method = BotService.method.createBot;
  const message = create(CreateBotResponseSchema, { token: "let-me-in" });
  const step = rpcLogInterceptor(async () => ({
    stream: false,
    method,
    header: {},
    message,
    trailer: {},
  }));
  const request = create(CreateBotRequestSchema, { displayName: "Weather" });
  expect(await step({ stream: false, method, header: {}, message: request })).toMatchObject({
    message,
  });
  // Searches the request's and the answer's line at once; the token is in the answer.
  const lines = JSON.stringify(info.mock.calls);
  expect(lines).toContain("[ulmera:rpc →] CreateBot");
  expect(lines).toContain("Weather");
  expect(lines).not.toContain("let-me-in");
});
