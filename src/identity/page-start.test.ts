// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { appConfig } from "@/lib/app-config";

/**
 * Each request as "METHOD url", in the order of sending. It is noted before its answer is looked
 * up, so a request that fails is in the list too.
 */
let sent: string[] = [];
/** Answers by the beginning of "METHOD path"; the line is gone for everything else. */
let answers: Record<string, object | Response> = {};

beforeEach(() => {
  sent = [];
  answers = {};
  localStorage.clear();
  sessionStorage.clear();
  // The page's code reads the address while it loads and keeps its `once` results and stores in
  // its modules. Without fresh modules a later test would get the finished start of an earlier
  // one.
  vi.resetModules();
  vi.stubGlobal("BroadcastChannel", undefined);
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    const line = `${init.method} ${url}`;
    sent.push(line);
    // The first key that begins the line wins, so "GET /v1/security/devices" also answers "GET
    // /v1/security/devices?limit=50", while a POST to the same path needs a key of its own.
    const key = Object.keys(answers).find((start) => line.startsWith(start));
    // The kind of error with which a browser's `fetch` rejects when there is no connection.
    if (key === undefined) throw new TypeError("Failed to fetch");
    const answer = answers[key];
    // A body can be read only once, so a ready `Response` is handed out as a copy. A plain object
    // becomes JSON with status 200.
    return answer instanceof Response ? answer.clone() : Response.json(answer);
  });
});
afterEach(() => vi.unstubAllGlobals());

function goTo(address: string) {
  const { happyDOM } = window as unknown as { happyDOM: { setURL(url: string): void } };
  happyDOM.setURL(`https://app.example${address}`);
}

/** Loads the page's code anew at an address. */
async function openAt(address: string) {
  // Has to come before the imports: `resume-flows` takes the tokens from the address while it
  // loads, and a later change wouldn't reach them.
  goTo(address);
  // Imported after the reset, the three share one instance of `identity`, so a session that one of
  // them starts is seen through the others.
  const [identity, resume, config] = await Promise.all([
    import("./identity"),
    import("./resume-flows"),
    import("./public-config"),
  ]);
  return { ...identity, ...resume, ...config };
}

const tokens = { access_token: "a", refresh_token: "r", token_type: "Bearer", expires_in: 900 };

test("a link from the mailbox signs in, then its tokens leave the address", async () => {
  const page = await openAt("/?flow=f&email_token=t&lang=en#/flow");
  answers = {
    "GET /v1/auth/flow/f": { flow_token: "f", status: "pending", step: "verify_email" },
    "POST /v1/auth/flow/f": { flow_token: "f", status: "completed", session: tokens },
    "GET /v1/users/me": { user: { id: "u1" } },
    "GET /v1/security/devices": { data: [{ id: "d", current: false }] },
    "POST /v1/security/devices": { device_token: "known" },
  };
  // Not awaited yet: the tokens leave the address only after the flow's requests, and the next
  // line looks at it before that.
  const resumed = page.resumeAuthFlowOnce();
  expect(location.search).toContain("email_token");
  await Promise.all([resumed, page.startSecurityFlowResume()]);
  expect(location.href).toBe("https://app.example/?lang=en#/flow");
  expect(page.currentSession.get()?.user.id).toBe("u1");
  // The sign-in doesn't wait for the device's registration, so the test has to. The one device
  // listed isn't the current one, which is why a POST follows.
  await vi.waitFor(() => expect(sent.at(-1)).toBe("POST /v1/security/devices"));
  await page.resumeAuthFlowOnce();
  expect(sent.filter((line) => line.startsWith("GET /v1/auth/flow/f"))).toHaveLength(1);
});

const anna = { id: "u1", name: "Anna", email: "anna@app.example" };
const ofFlow = {
  flow_token: "f",
  status: "pending",
  step: "verify_email",
  contact: { email_masked: "o•••@app.example" },
};

// `isWanted` is the answer to the question; undefined means that no question comes up, and "ended"
// that the service refuses to refresh the stored session. `userId` is who is signed in afterwards.
test.each([
  ["is followed when they want it", { id: "u2", name: "Oleg" }, true, "u2"],
  ["does nothing when they don't", { id: "u2", name: "Oleg" }, false, "u1"],
  ["that is their own does nothing", { id: "u1", name: "Anna" }, undefined, "u1"],
  ["that names nobody does nothing", null, undefined, "u1"],
  ["until their session was ended is followed", { id: "u2" }, "ended", "u2"],
])("a link that somebody opens who is signed in %s", async (_, account, isWanted, userId) => {
  // 900,000 ms are the 900 seconds of `expires_in`, so the stored session still looks valid here
  // and only the service can say that it has ended.
  const expires_at = Date.now() + 900_000;
  localStorage.setItem("iam.session", JSON.stringify({ ...tokens, expires_at, user: anna }));
  const page = await openAt("/?flow=f&email_token=t#/flow");
  answers = {
    "GET /v1/auth/flow/f": { ...ofFlow, account },
    "POST /v1/auth/token/refresh":
      isWanted === "ended" ? Response.json({}, { status: 400 }) : { session: tokens, user: anna },
    "POST /v1/auth/signout": {},
    "POST /v1/auth/flow/f": { ...ofFlow, status: "completed", session: tokens },
    "GET /v1/users/me": { user: { id: "u2" } },
  };
  const resumed = page.resumeAuthFlowOnce();
  // The resume stays pending until the question is answered; awaiting it before this block would
  // hang.
  if (typeof isWanted === "boolean") {
    await vi.waitFor(() => expect(page.linkQuestion.get()).not.toBeNull());
    const question = page.linkQuestion.get();
    expect(question).toMatchObject({
      current: "Anna (anna@app.example)",
      linked: "Oleg (o•••@app.example)",
    });
    // The tokens are gone while the question is still open, since the address is cleared before
    // the flow is looked at.
    expect(location.search).toBe("");
    question?.answer(isWanted);
  }
  await resumed;
  expect(page.currentSession.get()?.user.id).toBe(userId);
  // A link that isn't followed costs these two requests and no more: no sign-out, and no email
  // token handed in. "ended" is truthy and so skips the check.
  const looked = ["POST /v1/auth/token/refresh", "GET /v1/auth/flow/f"];
  if (!isWanted) expect(sent).toEqual(looked);
});

test("a device that the service knows isn't registered again", async () => {
  const page = await openAt("/");
  answers = {
    "GET /v1/users/me": { user: { id: "u1" } },
    "GET /v1/security/devices": { data: [{ id: "d", current: true, revoked: false }] },
  };
  // Subscribes to sign-ins. Without this call the next line would sign in and no device would be
  // looked up.
  await page.startSecurityFlowResume();
  await page.iamClient.auth.acceptFlowSession(tokens);
  await vi.waitFor(() => expect(sent.at(-1)).toBe("GET /v1/security/devices?limit=50"));
  // Lets the answer to the device list be handled first. Checked at once, the list of POSTs would
  // be empty even if a registration were about to follow.
  await new Promise((resolve) => setTimeout(resolve));
  expect(sent.filter((line) => line.startsWith("POST"))).toEqual([]);
});

test("the start goes on while the service is out of reach", async () => {
  // `answers` stays empty, so every request of the three starts is rejected.
  const page = await openAt("/?flow=f#/flow");
  await Promise.all([
    page.loadPublicConfig(),
    page.resumeAuthFlowOnce(),
    page.startSecurityFlowResume(),
  ]);
  expect(location.search).toBe("");
  const { authFlowResumed, securityFlowResumed, publicConfigLoading, distributionMode } = page;
  // The flags are set in `finally` blocks, so they turn true after a failure as well.
  expect([authFlowResumed, securityFlowResumed].map((flag) => flag.get())).toEqual([true, true]);
  expect([publicConfigLoading.get(), distributionMode.get()]).toEqual([false, "b2c"]);
});

test("a security link is out of the address before the router can see it", async () => {
  const page = await openAt("/#iam_security=once");
  // Checked before anything is started: loading the module alone has to clear the fragment.
  expect(location.hash).toBe("");
  answers = {
    "POST /v1/security/exchange": {
      flow_token: "s",
      status: "pending",
      version: 1,
      next_actions: [],
    },
  };
  const resumed = page.startSecurityFlowResume();
  // Set before the first request is awaited, so it can be read right after the call, while the
  // exchange is still on its way.
  expect(page.securityContinuationPending.get()).toBe(true);
  await resumed;
  expect(page.securityFlowState.get()?.flow_token).toBe("s");
});

// Only "b2b" switches the edition: a configuration without metadata ends at "b2c" and a null
// cycle, and so does a refusal with status 500.
test.each([
  ["names the edition", { metadata: { distribution: "b2b", cycle: "beta" } }, "b2b", "beta"],
  ["says nothing", {}, "b2c", null],
  ["is refused", Response.json({}, { status: 500 }), "b2c", null],
])("the edition follows a public configuration that %s", async (_, answer, mode, cycle) => {
  const page = await openAt("/");
  answers = { "GET /v1/config": answer };
  await page.loadPublicConfig();
  expect([page.distributionMode.get(), page.releaseCycle.get()]).toEqual([mode, cycle]);
});

test("the desktop app saves new tokens at once and logs more in a beta", async () => {
  // Rejects on purpose: a host that can't save must not make the sign-in fail.
  const invoke = vi.fn(async (_channel: string) => {
    throw new Error("the host is busy");
  });
  const send = vi.fn();
  vi.stubGlobal("desktopBridge", { isDesktop: true, invoke, send });
  const page = await openAt("/");
  answers = {
    "GET /v1/users/me": { user: { id: "u1" } },
    "GET /v1/config": { metadata: { cycle: "beta" } },
  };
  await page.iamClient.auth.ready;
  // Without a session there is nothing new to save, so the start alone doesn't call the host.
  expect(invoke).not.toHaveBeenCalled();
  await page.iamClient.auth.acceptFlowSession(tokens);
  expect(invoke.mock.calls.map(([channel]) => channel)).toEqual(["flush_storage"]);
  await page.loadPublicConfig();
  expect(send.mock.calls).toEqual([["set_verbose_logs", true]]);
});

test("analytics know the user's name while there is one, and never disturb", async () => {
  const { trackAnalytics, setAnalyticsUsername } = await import("./analytics");
  trackAnalytics("login"); // no script
  // Rejects on purpose. Were the rejection left unhandled, Vitest would report it as an error of
  // the run.
  const track = vi.fn(async (_event: string, _data: object) => {
    throw new Error("blocked");
  });
  vi.stubGlobal("umami", { track });
  setAnalyticsUsername("Anna");
  trackAnalytics("open_chat", { kind: "group", platform: "other" });
  setAnalyticsUsername(null);
  trackAnalytics("login");
  // A platform given with the event wins over the default "web", and after the name was set to
  // null the second event carries none.
  expect(track.mock.calls.map(([, data]) => data)).toEqual([
    { version: expect.any(String), platform: "other", username: "Anna", kind: "group" },
    { version: expect.any(String), platform: "web" },
  ]);
});

test("a pinned edition stays", async () => {
  const page = await openAt("/");
  // After `openAt` this gives the instance that the page's code reads. The `appConfig` imported at
  // the top was loaded before the reset and is another object, so pinning that one would change
  // nothing here.
  const { appConfig: config } = await import("@/lib/app-config");
  config.modePinned = true;
  answers = { "GET /v1/config": { metadata: { distribution: "b2b" } } };
  await page.loadPublicConfig();
  expect(page.distributionMode.get()).toBe(appConfig.mode);
});

test("only an error that names a security flow leads into it", async () => {
  await openAt("/");
  const [{ tryStepUp }, { IamAuthError }] = await Promise.all([
    import("./step-up"),
    import("./iam-error"),
  ]);
  const state = { flow_token: "s", status: "pending", version: 1, next_actions: [] };
  answers = { "GET /v1/security/flow": state };
  // Code and status are the same in both calls; only the details decide.
  const stepUp = (details: Record<string, unknown>) =>
    tryStepUp(new IamAuthError("Prove it.", "step_up_required", 403, details));
  expect(await stepUp({})).toBe(false);
  expect(sent).toEqual([]);
  expect(await stepUp({ security_flow_token: "s" })).toBe(true);
});

test("addresses of in-app routes lose nothing on their way", async () => {
  const urls = await import("./auth-urls");
  // The parameters sit in the fragment, behind the route. `x=1` belongs to the page's own query
  // and isn't carried into the redirect address, whereas the path `/chat/` is.
  goTo("/chat/?x=1#/register?invite=inv_a%2Fb&email=a%40b");
  expect(urls.inviteCodeFromUrl()).toBe("inv_a/b");
  expect(urls.queryParamFromUrl("email")).toBe("a@b");
  expect(urls.authRedirectUrl("/flow")).toBe("https://app.example/chat/#/flow");
  // Has a "?" and an "&" of its own; put into the fragment unencoded, `msg=2` would be cut off as
  // a separate parameter.
  const wanted = "/chat/7?thread=1&msg=2";
  goTo(`/#${urls.withReturnPath("/auth", wanted)}`);
  expect(urls.authReturnPath()).toBe(wanted);
  expect(urls.withReturnPath("/auth", null)).toBe("/auth");
  // A browser reads an address that begins with "//" as another host, so it doesn't count as a
  // place in the app.
  goTo("/#/auth?return=//evil.example");
  expect(urls.authReturnPath()).toBeNull();
});

test("whoever signs in next doesn't find the security flow of the person before", async () => {
  const page = await openAt("/#/security");
  answers = {
    "GET /v1/security/flow": { flow_token: "f", version: 1, status: "pending", next_actions: [] },
    "GET /v1/users/me": { user: { id: "u2" } },
  };
  await page.startSecurityFlowResume();
  await page.iamClient.security.flow.resumeByToken("f");
  // The flow is both in the store and in the session storage, and the sign-in has to clear both.
  expect([page.securityFlowState.get()?.flow_token, sessionStorage.length]).toEqual(["f", 1]);
  await page.iamClient.auth.acceptFlowSession(tokens);
  // The listener starts the forgetting without awaiting it, so the store may empty only after the
  // sign-in has returned.
  await vi.waitFor(() => expect(page.securityFlowState.get()).toBeNull());
  expect(sessionStorage.length).toBe(0);
});
