// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { TestClient } from "@/shell/testing/test-client";
import { formatDateTime } from "@/text/dates";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { validateHandle } from "./handle-rules";
import { handleErrorMessage } from "./handle-verdicts";
import { useHandleAvailability } from "./use-handle-availability";

test.each([
  [" @nora_l ", null],
  ["@@nora", "chars"],
  [" @ ", "empty"],
  ["a-", "length"],
  ["a".repeat(33), "length"],
  ["a-b-c", "chars"],
  ["нора", "chars"],
  ["1st", "start"],
  ["_nora", "start"],
])("%j has the fault %s", (typed, fault) => {
  expect(validateHandle(typed)).toBe(fault);
});

const refusal = (detail: MessageInitShape<typeof DomainErrorSchema>["detail"]) =>
  new UlmeraError(StatusCode.FailedPrecondition, "", create(DomainErrorSchema, { detail }));
/**
 * Without an argument the refusal has no end, and the text is expected to end after "until" with
 * no date.
 */
const cooldown = (untilMs?: bigint) =>
  refusal({ case: "handle", value: { kind: { case: "cooldown", value: { untilMs } } } });
/**
 * This is local time, and month 4 is May. The expected text goes through formatDateTime as well,
 * so the time zone of the machine doesn't matter.
 */
const untilMs = new Date(2031, 4, 9, 17, 30).getTime();

// A handle refusal without a kind falls back to "taken". An error that concerns neither a rate
// limit nor a handle gives no message at all.
test.each([
  [
    "handle: reserved",
    refusal({ case: "handle", value: { kind: { case: "reserved", value: {} } } }),
  ],
  ["handle: taken", refusal({ case: "handle", value: {} })],
  [`handle: cooldown until ${formatDateTime(untilMs)}`, cooldown(BigInt(untilMs))],
  ["handle: cooldown until ", cooldown()],
  [
    "root: rateLimited until 2 hr",
    refusal({ case: "rateLimit", value: { retryAfterSeconds: 7200 } }),
  ],
  ["none", new UlmeraError(StatusCode.Unavailable, "")],
])("a refused save says %s", (expected, error) => {
  const message = handleErrorMessage(error);
  // A message has at most one parameter, either the time or the date, so the first value is
  // enough.
  const [value] = Object.values(message?.params ?? {});
  const said = `${message?.field}: ${message?.key.split(".").at(-1)}`;
  expect(message ? said + (value === undefined ? "" : ` until ${value}`) : "none").toBe(expected);
});

let checkHandle: TestClient["users"]["checkHandle"];

beforeEach(() => {
  vi.useFakeTimers();
  ({ checkHandle } = new TestClient().users);
});
// Unmounting comes first, so that the hook clears its timer while the fake timers are still in
// place.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
});

/**
 * The async variant also lets promises settle between timers, and act applies the state updates
 * before the next expectation.
 */
const pause = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test("only the answer about the handle in the field counts", async () => {
  // Each call leaves its resolver here, so the test decides when each question is answered.
  const answers: ((verdict: HandleAvailability) => void)[] = [];
  checkHandle.mockImplementation(
    () => new Promise((resolve) => answers.push((verdict) => resolve({ verdict, untilMs: null }))),
  );
  const { result, rerender } = renderHook(({ typed }) => useHandleAvailability(typed, "mine"), {
    initialProps: { typed: "no" },
  });
  const type = (typed: string) => rerender({ typed });
  expect(result.current.status).toBe("idle");
  type("@nora");
  await pause(300);
  type("norah ");
  // The second handle restarts the pause of 400 ms: after 300 + 399 ms nobody has been asked, and
  // one more millisecond sends "norah" alone, already trimmed.
  await pause(399);
  expect(checkHandle).not.toHaveBeenCalled();
  await pause(1);
  expect(checkHandle.mock.calls).toEqual([["norah", undefined, false]]);

  type("nora");
  // This answers the question about "norah" while the field holds "nora". The effect's cleanup has
  // marked that question as outdated, so its answer is dropped.
  await act(async () => answers[0]?.(HandleAvailability.AVAILABLE));
  expect(result.current.status).toBe("checking");
  await pause(400);
  await act(async () => answers[1]?.(HandleAvailability.OCCUPIED));
  expect(result.current.status).toBe("taken");

  type("mine");
  expect(result.current.status).toBe("idle");
  // Going back to "nora" makes a new question object, so the earlier "taken" no longer matches it
  // and the service is asked again.
  type("nora");
  expect(result.current.status).toBe("checking");
  checkHandle.mockRejectedValue(new Error("offline"));
  await pause(400);
  expect(result.current.status).toBe("unknown");
  // The three calls are "norah", "nora" and "nora" again; "no" is too short and "mine" is the
  // current handle, so neither was asked about.
  expect(checkHandle).toHaveBeenCalledTimes(3);
});
