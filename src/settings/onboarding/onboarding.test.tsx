// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MotionGlobalConfig } from "motion/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { TestClient } from "@/shell/testing/test-client";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { OnboardingDialog } from "./OnboardingDialog";

// Animated values jump to their end, so the tests needn't play the animations through on the fake
// clock.
MotionGlobalConfig.skipAnimations = true;

let client: TestClient;
let users: TestClient["users"];

// The fake clock is set before anything renders, so that timers started by the components run on
// it. A new client for each test keeps the recorded calls apart, and by default each handle is
// available, which leaves the button enabled.
beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  users = client.users;
  users.checkHandle.mockResolvedValue({ verdict: HandleAvailability.AVAILABLE, untilMs: null });
});
// The unmount comes first, so nothing is still on screen when the client is taken away and the
// real timers return.
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
});

/**
 * Makes a new record with an empty handle on each call. Given to rerender, it acts as an update of
 * the record while the form keeps its state.
 */
const dialogOf = (displayName: string, verified = false) => (
  <OnboardingDialog
    client={client.asClient()}
    me={create(UserSchema, { displayName, verified })}
    open={true}
  />
);
const field = (name: RegExp) => screen.getByRole<HTMLInputElement>("textbox", { name });
const button = () => screen.getByRole<HTMLButtonElement>("button", { name: "Get started" });
/**
 * Moves the fake clock on inside act and lets promises settle on the way, so that timers due
 * within 400 ms and the renders they cause are done before the next assertion.
 */
const pause = () => act(() => vi.advanceTimersByTimeAsync(400));

async function type(name: RegExp, value: string) {
  fireEvent.change(field(name), { target: { value } });
  await pause();
}

async function submit() {
  fireEvent.click(button());
  await pause();
}

// The name is untouched at first and follows the record from "anna" to "Anna", while the typed
// handle stays, even with its space and @. Only the saved values are tidied, not the text in the
// field.
test("what the user typed outlives changes of his record and a handle that is refused", async () => {
  const { rerender } = render(dialogOf("anna"));
  await type(/Username/, " @anna_l");
  rerender(dialogOf("Anna"));
  expect(field(/Name/).value).toBe("Anna");
  expect(field(/Username/).value).toBe(" @anna_l");

  await type(/Name/, " Anna \t L. ");
  // The record changes in the middle of the save, as it would when the server's update arrives
  // before the handle has been set.
  users.updateProfile.mockImplementation(async () => rerender(dialogOf("Anna L.")));
  // 5400 seconds are an hour and a half, which the message gives as 2 hr.
  const rateLimit = { case: "rateLimit", value: { retryAfterSeconds: 5400 } } as const;
  const domain = create(DomainErrorSchema, { detail: rateLimit });
  users.setHandle.mockRejectedValue(new UlmeraError(StatusCode.ResourceExhausted, "", domain));
  await submit();
  // The outer spaces are cut and the inner run of spaces and tab becomes one space.
  expect(users.updateProfile.mock.calls).toEqual([[{ displayName: "Anna L." }]]);
  expect(users.setHandle.mock.calls).toEqual([["anna_l"]]);
  expect(screen.getByRole("alert").textContent).toMatch(/once a day, try again in 2 hr/);
  expect(field(/Username/).value).toBe(" @anna_l");

  // The second try succeeds and the dialog closes although open is still true and the record has
  // no handle: its own isDone does that.
  users.setHandle.mockResolvedValue(undefined);
  await submit();
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("without a saved name no handle is asked for", async () => {
  // The failed check only changes the hint; the button must stay enabled, or the submit below
  // would never reach updateProfile.
  users.checkHandle.mockRejectedValue(new Error("offline"));
  users.updateProfile.mockRejectedValue(new Error("offline"));
  render(dialogOf("Anna"));
  await type(/Username/, "anna");
  expect(screen.getByText(/we will verify on save/)).toBeTruthy();
  await submit();
  expect(screen.getByRole("alert").textContent).toMatch(/Could not save your profile/);
  expect(users.setHandle).not.toHaveBeenCalled();
});

// Needs no pause, since verified alone disables the field and the button from the first render.
test("a verified account gets its handle from support", () => {
  render(dialogOf("Anna", true));
  expect(field(/Username/).disabled).toBe(true);
  expect(button().disabled).toBe(true);
  expect(screen.getByText(/changed by support/)).toBeTruthy();
});
