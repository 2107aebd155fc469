/*
 * Runs `sendScheduledNow` against a `TestClient` whose cancel requests fail in a given order, and
 * checks both the outcome and the number of calls to `send`. `sendAfter` queues the failures,
 * prepares a scheduled message and returns a text such as "sent, 1". Fake timers stand in for the
 * waits between tries, so they have to be set up before each test.
 */
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { MessageSchema, ScheduledMessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { emptyWindow } from "@/client/world/timeline-window";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { sendScheduledNow } from "./send-now";

const cutOff = new UlmeraError(StatusCode.Unavailable, "connection lost");
const notThere = new UlmeraError(
  StatusCode.NotFound,
  "no such message",
  create(DomainErrorSchema, { detail: { case: "notFound", value: {} } }),
);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** `left`: how long it was still to wait. `isSent`: the service sent it then. */
async function sendAfter(failures: readonly Error[], left = 60_000, isSent = false) {
  const client = new TestClient();
  const { cancelScheduled, send } = client.timeline;
  for (const failure of failures) cancelScheduled.mockRejectedValueOnce(failure);
  const scheduled = create(ScheduledMessageSchema, {
    id: uuidFromString(randomUuid()),
    sendAtMs: BigInt(Date.now() + left),
    text: { text: "Good morning" },
  });
  const timelineId = randomUuid();
  if (isSent) {
    const { text, sendAtMs: createdAtMs } = scheduled;
    const senderUserId = uuidFromString(client.selfId);
    const messages = [create(MessageSchema, { msgId: 1n, createdAtMs, text, senderUserId })];
    // The time of creation equals the time of sending, which is the earliest that `wasSent`
    // accepts.
    client.world.tables.windows.setKey(timelineId, { ...emptyWindow(), slices: [{ messages }] });
  }
  // Both outcomes are handled before the clock moves, so a refusal during the advance is no
  // unhandled rejection.
  const sent = sendScheduledNow(client.asClient(), timelineId, scheduled).then(
    () => "sent",
    () => "refused",
  );
  // Tries are 2000 ms apart: two lost connections put the third try at 4000 ms, well within this.
  await vi.advanceTimersByTimeAsync(10_000);
  return `${await sent}, ${send.mock.calls.length}`;
}

test("a message is sent exactly when it is sure that nobody else will send it", async () => {
  expect(await sendAfter([])).toBe("sent, 1");
  // The first request may have got through, though its answer was lost.
  expect(await sendAfter([cutOff, notThere])).toBe("sent, 1");
  expect(await sendAfter([cutOff, cutOff])).toBe("sent, 1");
  // The second try comes at 2000 ms, past the 1000 ms left, so the history is asked; it holds no
  // such message.
  expect(await sendAfter([cutOff, notThere], 1000)).toBe("sent, 1");
  // Somebody took it away, or its time has come.
  expect(await sendAfter([notThere])).toBe("refused, 0");
  expect(await sendAfter([cutOff, notThere], 1000, true)).toBe("refused, 0");
});
