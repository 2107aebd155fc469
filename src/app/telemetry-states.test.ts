// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setCallSession } from "@/derived/calls/call-session";
import { makeCallSession } from "@/shell/testing/test-client";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { registerTelemetryStates } from "./telemetry-states";

test("error reports say which call it was, and nothing that opens it", async () => {
  // Without this, registering returns at once and nothing would be recorded.
  vi.spyOn(appTelemetry, "active").mockReturnValue(true);
  const state = vi.spyOn(appTelemetry, "state");
  const transition = vi.spyOn(appTelemetry, "transition");
  const stop = registerTelemetryStates();
  const session = makeCallSession({ livekitToken: "secret" });
  setCallSession(session);
  await vi.waitFor(() => expect(transition).toHaveBeenCalled());
  // Covers both ways into a report: the readers are called as they would be for one, and the
  // transitions carry their values as arguments.
  const reported = JSON.stringify([
    state.mock.calls.map(([, read]) => read()),
    transition.mock.calls,
  ]);
  stop();
  // Proves that the call was reported at all; the two refusals below would also pass on an empty
  // report.
  expect(reported).toContain(session.callId);
  expect(reported).not.toContain("secret");
  expect(reported).not.toContain(session.livekitUrl);
});
