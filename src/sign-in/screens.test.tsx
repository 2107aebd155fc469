// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { createHashRouter, RouterProvider } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AuthFlowState } from "@/identity/flows/auth-flow";
import { authFlowState, currentSession, sessionLoading } from "@/identity/identity";
import { publicConfig, publicConfigLoading } from "@/identity/public-config";
import { authFlowResumed } from "@/identity/resume-flows";
import type { SessionRecord } from "@/identity/session/session-record";
import { isAppReady } from "@/shell/app-ready";
import { AuthLoadingPage } from "./AuthLoadingPage";
import { screens } from "./screens";
import { typed } from "./typed";

/** The bodies sent to the service, by "METHOD path". */
let sent: Record<string, unknown>;
/**
 * What the service answers, by the same "METHOD path". A request without an entry fails as if
 * there were no connection.
 */
let answers: Record<string, Response>;

beforeEach(() => {
  sent = {};
  answers = {};
  vi.stubGlobal("fetch", async (url: string, { method, body }: RequestInit) => {
    const line = `${method} ${url}`;
    // Noted before the answer is looked up, so that a request that fails can be checked too.
    sent[line] = body ? JSON.parse(String(body)) : null;
    const answer = answers[line];
    if (!answer) throw new TypeError("Failed to fetch");
    // A body can be read only once; the copy lets one entry answer several requests.
    return answer.clone();
  });
  // The stores belong to modules and outlive a test. These values say that the start is over:
  // nothing loads and no flow waits to be resumed.
  for (const [store, value] of [
    [sessionLoading, false],
    [publicConfigLoading, false],
    [authFlowResumed, true],
  ] as const) {
    store.set(value);
  }
  publicConfig.set({ methods: ["password", "email"], registration: { mode: "open" } });
  authFlowState.set(null);
  currentSession.set(null);
  // The screens share the typed address, so one from an earlier test would turn up in the next.
  typed.address.set("");
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/** Each screen comes a moment after its address, as its code does in the app. */
async function open(address: string) {
  // Set before the router is made, which takes its first location from the hash.
  location.hash = address;
  const routes = Object.entries(screens).map(([path, Component]) => ({
    path,
    lazy: async () => {
      await new Promise((resolve) => setTimeout(resolve, 10));
      return { Component };
    },
  }));
  // Catches the addresses that aren't screens here, such as /app, /security or /join/x, so that a
  // redirect can arrive and be read from the hash.
  const children = [...routes, { path: "*", element: null }];
  const router = createHashRouter([{ HydrateFallback: AuthLoadingPage, children }]);
  render(<RouterProvider router={router} />);
  await screen.findByRole("main");
}

/**
 * Looks for the whole name and throws at once if no button has it, so the screen must be drawn
 * before.
 */
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

/**
 * The given state is spread last and may replace the token and the status.
 */
const pending = (state: Partial<AuthFlowState>): AuthFlowState => ({
  flow_token: "f",
  status: "pending",
  ...state,
});

// Each row has a name, a flow state, a text that must show and one that must not. The second row
// has no contact, so the page may not claim that a code was sent anywhere.
test.each<[string, AuthFlowState, string, string]>([
  [
    "a texted code",
    pending({ step: "verify_phone", contact: { phone_masked: "••• 0001" } }),
    "We sent a code to ••• 0001",
    "no code needed",
  ],
  [
    "a code sent nowhere known",
    pending({ step: "verify_email" }),
    "Enter the confirmation",
    "sent",
  ],
  [
    "a closed registration",
    pending({ step: "blocked", error: { code: "registration_closed" } }),
    "Registration is closed",
    "Enter invite code",
  ],
  [
    "a bad invite",
    pending({ step: "blocked", error: { code: "invite_invalid" } }),
    "Enter invite code",
    "Action unavailable",
  ],
  ["too many wrong codes", { status: "aborted" }, "Start over", "Back to sign in"],
])("the flow page tells of %s", async (_, state, shown, hidden) => {
  authFlowState.set(state);
  await open("/flow");
  expect(document.body.textContent).toContain(shown);
  expect(document.body.textContent).not.toContain(hidden);
});

// The identifier is filled in and the password isn't. `findByRole` accepts a single alert, so a
// second complaint would fail the test as well.
test("who signs in without a password is told that it takes one", async () => {
  await open("/auth");
  type("Email", "anna@ulmera.test");
  press("Sign in");
  expect((await screen.findByRole("alert")).textContent).toBe("Required");
});

test.each([
  ["/auth", "Sign in"],
  ["/flow", "Confirm"],
])("who has signed in at %s sees the busy form until the app is ready", async (path, submit) => {
  isAppReady.set(false);
  // /flow needs a pending flow to show its form; /auth is opened with the same one.
  authFlowState.set(pending({ step: "mfa_required" }));
  await open(path);
  // The screen was drawn while nobody was signed in, so `useLeaveSignedIn` counts it as used and
  // holds the redirect until the app is ready. Meanwhile the session keeps `isBusy` true in
  // `useFlowRequest`.
  act(() => {
    currentSession.set({ user: { id: "anna" } } as SessionRecord);
    authFlowState.set({ status: "completed" });
  });
  const button = await screen.findByRole("button", { name: submit });
  expect(button.getAttribute("aria-busy")).toBe("true");
  expect(location.hash).toBe(`#${path}`);
  act(() => isAppReady.set(true));
  await waitFor(() => expect(location.hash).toBe("#/app"));
});

test("signing in leads to its link, and Back through its screens doesn't open that again", async () => {
  const signIn = () => act(() => currentSession.set({ user: { id: "anna" } } as SessionRecord));
  const link = "/auth?return=%2Fjoin%2Fx";
  // The second round shows that a link already reached opens again for somebody who signs in on
  // the screen: `wasUsed` outweighs the entry in `reached`.
  for (const _ of ["once", "and after signing out"]) {
    // The round before left a session. With it the screen would count as unused and lead to /app.
    currentSession.set(null);
    await open(link);
    signIn();
    await waitFor(() => expect(location.hash).toBe("#/join/x"));
    cleanup();
  }
  // Nobody signs out this time. The screen opens with a session, was never used and finds /join/x
  // in `reached`, so it leads to /app.
  const pages = createHashRouter([
    ...Object.entries(screens).map(([path, Component]) => ({ path, Component })),
    { path: "*", element: null },
  ]);
  render(<RouterProvider router={pages} />);
  await act(() => pages.navigate(link));
  await waitFor(() => expect(location.hash).toBe("#/app"));
});

test("without a flow its page leads to signing in and forgets no link", async () => {
  // No flow is set, and the return path has to arrive at /auth as it was.
  await open("/flow?return=%2F%40anna");
  await waitFor(() => expect(location.hash).toBe("#/auth?return=%2F%40anna"));
});

test("a flow is given up on the way to the screen that follows", async () => {
  authFlowState.set(pending({ step: "blocked", error: { code: "invite_required" } }));
  // Pressed in the moment when the screen shows.
  const observer = new MutationObserver(() => {
    // Until the button exists `queryByRole` gives null instead of throwing, so earlier changes of
    // the page pass by.
    screen.queryByRole("button", { name: "Enter invite code" })?.click();
  });
  // Observers are called in a microtask after a change, so the press comes sooner than any polling
  // query could make it.
  observer.observe(document.body, { childList: true, subtree: true });
  await open("/flow");
  await screen.findByText("Create an account");
  observer.disconnect();
  await waitFor(() => expect(authFlowState.get()).toBeNull());
  // A flow page that saw its flow vanish would have led to /auth, as in the test before.
  expect(location.hash).toBe("#/register");
});

/** Stands for the last screen, which can be typed on until the next one is drawn. */
function LastScreen() {
  // Changes the store in the middle of drawing, not in an effect.
  typed.address.set("nora@ulmera.test");
  return null;
}

test.each(["/auth", "/register", "/forgot-password"] as const)(
  "an address typed while %s is being drawn isn't lost",
  (path) => {
    const Screen = screens[path];
    // Siblings are drawn in order: the next screen reads the address first, then LastScreen
    // changes it. A screen that didn't look again would miss the change.
    const children = [<Screen key="next" />, <LastScreen key="last" />];
    render(<RouterProvider router={createHashRouter([{ path: "*", element: children }])} />);
    expect(screen.getByLabelText<HTMLInputElement>("Email").value).toBe("nora@ulmera.test");
  },
);

// `codeSchema` wants six characters; five bring up its complaint, and no request goes out.
test("a code that is too short isn't sent", async () => {
  authFlowState.set(pending({ step: "mfa_required" }));
  await open("/flow");
  type("Verification code", "12345");
  press("Confirm");
  await screen.findByText("Enter the confirmation code");
  expect(sent).toEqual({});
});

test("a service that wants a further proof leads to where it's given", async () => {
  const details = { security_flow_token: "s" };
  const error = { code: "step_up_required", message: "Confirm that it's you.", details };
  // The refusal carries the token of a security flow, and the next answer describes the flow with
  // that token.
  answers["POST /v1/auth/flow"] = Response.json({ error }, { status: 403 });
  answers["GET /v1/security/flow"] = Response.json({
    flow_token: "s",
    status: "pending",
    version: 1,
    next_actions: [],
  });
  await open("/auth?return=%2F%40anna");
  type("Email", "anna@ulmera.test");
  type("Password", "ulmera-demo");
  press("Sign in");
  // `useGo` builds the address with `authRoute`, which carries the return path along.
  await waitFor(() => expect(location.hash).toBe("#/security?return=%2F%40anna"));
});

test("an invite link counts though its field was emptied, and documents by their version", async () => {
  const terms = { key: "terms", version: "2.1", title: "Terms", required: true };
  // Two documents, of which only the terms are required.
  publicConfig.set({
    consents: { documents: [terms, { ...terms, key: "news", required: false }] },
  });
  await open("/register?invite=inv_a&email=nora%40ulmera.test");
  type("Invite code (inv_…)", "");
  const next = screen.getByRole<HTMLButtonElement>("button", { name: "Next" });
  // The terms hold the button back. The news stay unticked to the end and mustn't block it.
  expect(next.disabled).toBe(true);
  fireEvent.click(screen.getByRole("checkbox", { name: "I accept Terms" }));
  await waitFor(() => expect(next.disabled).toBe(false));
  press("Next");
  await screen.findByText("Can’t reach the server — check your connection");
  // The body may have more fields than these, but arrays must match in length: a consent to the
  // news would fail here.
  expect(sent["POST /v1/auth/flow"]).toMatchObject({
    kind: "signup",
    email: "nora@ulmera.test",
    invite_token: "inv_a",
    consents: [{ key: "terms", version: "2.1" }],
  });
});
