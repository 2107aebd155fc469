/*
 * Checks how `loadMessageReaders` moves one message through the states of the store, and when
 * `canLoadReaders` lets it be asked for. The steps of the first test build on each other: a
 * failure, an answer and a refusal, in this order.
 */
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { expect, test, vi } from "vitest";
import { dayMs } from "@/lib/durations";
import { TestClient } from "@/shell/testing/test-client";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import {
  canLoadReaders,
  loadMessageReaders,
  READERS_WINDOW_MS,
  readersKey,
  readersStore,
} from "./readers";

const message = { timelineId: "t", msgId: 7n };
/**
 * `loadMessageReaders` tells a refusal from a passing failure by this scope and kind alone.
 */
const refusal = new UlmeraError(
  StatusCode.Unknown,
  "no",
  create(DomainErrorSchema, {
    detail: { case: "timeline", value: { kind: { case: "readersUnavailable", value: {} } } },
  }),
);

test("known readers stay while they are asked for again; a refusal is for good", async () => {
  const client = new TestClient();
  const shown = () => readersStore(client.asClient()).get(readersKey(message));
  const list = client.timeline.listMessageReaders;
  const log = vi.spyOn(console, "warn").mockImplementation(() => {});
  list.mockRejectedValueOnce(new Error("no line"));
  // Not awaited yet: `loading` is set before the first await, so it can be seen right away.
  const failing = loadMessageReaders(message);
  expect(shown()).toEqual({ status: "loading" });
  await failing;
  expect(shown()).toBeUndefined();
  log.mockRestore();

  list.mockResolvedValueOnce(["anna"]);
  await loadMessageReaders(message);
  list.mockRejectedValueOnce(refusal);
  const refused = loadMessageReaders(message);
  expect(shown()).toEqual({ status: "ready", userIds: ["anna"] });
  await refused;
  // Returns before it asks, so the count below stays at three: one failed, one answered, one
  // refused.
  await loadMessageReaders(message);
  expect(shown()).toEqual({ status: "unavailable" });
  expect(list).toHaveBeenCalledTimes(3);
});

test.each([
  ["a day old", { createdAtMs: 1n }, dayMs, true],
  ["too old", {}, READERS_WINDOW_MS + 1, false],
  ["of somebody else", { isOwn: false }, 0, false],
  ["in a channel", { isGroup: false }, 0, false],
  ["on its way", { msgId: 0n }, 0, false],
])("who has read a message %s", (_, facts, nowMs, expected) => {
  const own = { isOwn: true, isGroup: true, msgId: 1n, createdAtMs: 0n };
  expect(canLoadReaders({ ...own, ...facts }, nowMs)).toBe(expected);
});
