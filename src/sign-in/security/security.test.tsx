// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { createHashRouter, RouterProvider } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { iamClient, pendingDeletionIntent, sessionLoading } from "@/identity/identity";
import { securityFlowResumed } from "@/identity/resume-flows";
import { SecurityFlowPage } from "./SecurityFlowPage";

/** The actions sent to the service, and what it answers to everything. */
let sent: Record<string, unknown>[];
/**
 * Read anew at each request, so it must be set before the first call of a test.
 */
let answer: SecurityFlowState;

// The stores belong to modules and outlive a test, so each one is set again here. Without the
// resumed flag the page would stay on its loading screen.
beforeEach(() => {
  sent = [];
  vi.stubGlobal("fetch", async (_: string, { body }: RequestInit) => {
    // Only requests with a body are recorded; one without a body is answered but leaves no trace
    // in `sent`.
    if (body) sent.push(JSON.parse(String(body)));
    return Response.json(answer);
  });
  sessionLoading.set(false);
  securityFlowResumed.set(true);
  pendingDeletionIntent.set(null);
});
// Takes the page down first, while the stubbed `fetch` is still in place.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * Puts the flow into the store through the real client, then renders the page. The given fields
 * are spread last and so replace the defaults: `{ status: "expired" }` keeps the token and version
 * but is no longer pending.
 */
async function show(state: Partial<SecurityFlowState>) {
  answer = { flow_token: "f", version: 1, status: "pending", next_actions: [], ...state };
  await iamClient.security.flow.resumeByToken("f");
  render(
    <RouterProvider router={createHashRouter([{ path: "*", Component: SecurityFlowPage }])} />,
  );
  // The router may render a little later, so the tests go on only once the main region is there.
  await screen.findByRole("main");
}

const buttons = () => screen.getAllByRole("button").map(({ textContent }) => textContent);
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));

// Each row gives a name, the state and the exact buttons in their order. The second and third rows
// have step "review" too, and show that the offered action replaces the question about an event.
test.each<[string, Partial<SecurityFlowState>, string[]]>([
  [
    "an event",
    { step: "review", next_actions: ["report_activity", "confirm_activity", "abandon"] },
    ["It was not me", "It was me", "Close"],
  ],
  [
    "a device instead of an event",
    { step: "review", next_actions: ["trust_device"] },
    ["Trust this device"],
  ],
  [
    "a deletion instead of an event",
    { step: "review", next_actions: ["authorize_deletion", "abandon"] },
    ["Confirm", "Close"],
  ],
  [
    "what is left to restore",
    { step: "restore_access", next_actions: ["complete_recovery"] },
    ["Finish recovery"],
  ],
  ["a flow that has expired", { status: "expired" }, ["Continue"]],
])("only what the service offers can be done: %s", async (_, state, expected) => {
  await show(state);
  // RU and EN aren't part of the flow, so they are left out before the comparison.
  expect(buttons().filter((name) => name !== "RU" && name !== "EN")).toEqual(expected);
});

// The intent is set before the page renders; with null both buttons would be there.
test("an allowed deletion offers only what the user wanted", async () => {
  pendingDeletionIntent.set("cancel");
  await show({ status: "completed", outcome: "deletion_authorized" });
  expect(buttons()).toContain("Cancel account deletion");
  expect(buttons()).not.toContain("Schedule account deletion");
});

test("ending all sessions leaves none to choose, nor the one that was chosen", async () => {
  const sessions = [{ id: "s1", name: "Phone" }];
  await show({ step: "review", sessions, next_actions: ["report_activity"] });
  // Chooses a session first, so that the test covers a choice that is still in state when its list
  // disappears.
  fireEvent.change(screen.getByRole("combobox"), { target: { value: "s1" } });
  fireEvent.click(screen.getByRole("checkbox"));
  expect(screen.queryByRole("combobox")).toBeNull();
  press("It was not me");
  // The click starts the request without waiting for it, so the test has to wait for the body to
  // arrive.
  await waitFor(() => expect(sent).toHaveLength(1));
  // The body has no key for a session, although "s1" was chosen before the box was ticked.
  expect(sent[0]).toEqual({ action: "report_activity", version: 1, all_sessions: true });
});

test("a passkey needs no code, an app makes its own", async () => {
  const factors = [
    { id: "app", type: "totp" },
    { id: "passkey", type: "passkey" },
    { id: "phone", type: "sms", hint: "••• 0001" },
  ];
  await show({ step: "verify_mfa", factors, next_actions: ["select_factor", "verify_mfa"] });
  // Gives a pair for the chosen factor: whether the code field is there, then whether a code can
  // be sent.
  const shows = (factor: string) => {
    fireEvent.change(screen.getByRole("combobox"), { target: { value: factor } });
    return [screen.queryByLabelText("Factor code"), screen.queryByText("Send the code")].map(
      (element) => element !== null,
    );
  };
  // The app has a field but nothing to send, the passkey has neither, and the phone has both.
  expect([shows("app"), shows("passkey"), shows("phone")]).toEqual([
    [true, false],
    [false, false],
    [true, true],
  ]);
});
