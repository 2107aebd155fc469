// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { endCallSessionLocally, setCallSession } from "@/derived/calls/call-session";
import { iamClient } from "@/identity/identity";
import { leaveRunningCall } from "@/shell/requests/calls";
import { SignOutSection } from "./SignOutSection";

// The call session outlives the component, so it is ended here, or the next test would start
// within a call.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
  endCallSessionLocally();
});

const session = {
  callId: "a",
  chatId: null,
  communityId: null,
  livekitToken: "",
  livekitUrl: "",
  mediaPolicy: null,
};

test.each([
  ["once the call is left", 0],
  ["after a moment when the line is bad", 1000],
])("signs out %s", async (_, waitsMs) => {
  vi.useFakeTimers();
  const signOut = vi.spyOn(iamClient.auth, "signOut").mockResolvedValue({ error: null });
  const farewells: (() => void)[] = [];
  // Stands in for the call: it collects the `done` callbacks, so the test decides whether the call
  // ever reports that it was left.
  const stop = leaveRunningCall.take(({ done }) => farewells.push(done));
  setCallSession(session);
  render(<SignOutSection onCancel={() => {}} />);
  fireEvent.click(screen.getByRole("button", { name: "Sign Out" }));
  expect(farewells).toHaveLength(1);
  // In the second case `done` is never called: after 999 ms nobody is signed out, one millisecond
  // later the wait is over. In the first, advancing by 0 lets the promises behind `done` settle.
  if (waitsMs === 0) farewells[0]?.();
  else await act(() => vi.advanceTimersByTimeAsync(waitsMs - 1));
  expect(signOut).toHaveBeenCalledTimes(0);
  await act(() => vi.advanceTimersByTimeAsync(waitsMs === 0 ? 0 : 1));
  expect(signOut).toHaveBeenCalledTimes(1);
  stop();
});
