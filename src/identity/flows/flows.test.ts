/*
 * Drives the sign-in flow and the security flow through whole clients, with `fetch`, both web
 * storages and, for passkeys, `navigator` replaced. A test queues answers, calls the client, then
 * compares what was sent, what came back and what lies in storage. Pages opened within one test
 * share these fakes, which is how reloads and second tabs are played. The queue is used up in the
 * order of the requests, so it must list the client's follow-up requests too, such as fetching the
 * user after a completed sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createIamClient } from "../iam-client";
import { createSecurityStorage } from "./security-storage";

type Sent = { line: string; body: Record<string, unknown>; headers: Headers };
let sent: Sent[] = [];
/** What the service answers, one after the other, then nothing more. */
let answers: (Response | object | Promise<Response>)[] = [];

/**
 * While `broken` is set, reading and writing throw but the texts stay, so a test can mend the
 * storage and see what was written before.
 */
class FakeStorage {
  texts = new Map<string, string>();
  broken = false;

  getItem(key: string) {
    if (this.broken) throw new Error("denied");
    return this.texts.get(key) ?? null;
  }

  setItem(key: string, text: string) {
    if (this.broken) throw new Error("denied");
    this.texts.set(key, text);
  }

  removeItem(key: string) {
    this.texts.delete(key);
  }
}

let local: FakeStorage;
let tab: FakeStorage;

beforeEach(() => {
  sent = [];
  answers = [];
  local = new FakeStorage();
  tab = new FakeStorage();
  vi.stubGlobal("localStorage", local);
  vi.stubGlobal("sessionStorage", tab);
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    const body = init.body ? JSON.parse(String(init.body)) : {};
    // Recorded before the answer is awaited, so requests that fail or hang are counted as well.
    sent.push({ line: `${init.method} ${url}`, body, headers: new Headers(init.headers) });
    // The answer is taken when the request goes out, even if it is a promise that settles later; a
    // later request gets the next one and can overtake it.
    const answer = await answers.shift();
    // An empty queue acts like a lost connection, for which `fetch` rejects with a TypeError.
    if (!answer) throw new TypeError("Failed to fetch");
    return answer instanceof Response ? answer : Response.json(answer);
  });
});
afterEach(() => vi.unstubAllGlobals());

/** A page of the browser; a second one is another tab, or the first after a reload. */
const openPage = () => createIamClient({ baseUrl: "", clientId: "web", autoRefresh: false });
const refusal = (status: number, code: string) => Response.json({ error: { code } }, { status });
/**
 * The keys are written out rather than built with `iamStorageKey`, so a change of their format,
 * which would lose flows already stored, fails here. They end in "live" because `openPage` names
 * no environment.
 */
const flowKey = "iam.auth.flow::web:live";
const exchangeKey = "iam.security.flow::web:live.exchange";
const tokens = { access_token: "a", refresh_token: "r", token_type: "Bearer", expires_in: 900 };
const pending = { flow_token: "f", status: "pending", step: "verify_email" };
const completed = { flow_token: "f", status: "completed", session: tokens };
const startSignUp = { kind: "signup", email: "a@b" } as const;

test("a flow survives a reload and ends in a session", async () => {
  answers = [pending];
  await openPage().flow.start(startSignUp);
  const { flow, auth } = openPage();
  // `resume` uses two answers: the service knows no current flow (404), so the stored token "f" is
  // asked for. The third answers the code, the fourth the request for the user.
  answers = [refusal(404, "flow_not_found"), pending, completed, { user: { id: "u" } }];
  expect((await flow.resume()).state?.step).toBe("verify_email");
  const { state, error } = await flow.verifyEmail({ code: "123456" });
  expect([state?.status, error, local.getItem(flowKey)]).toEqual(["completed", null, null]);
  expect((await auth.getSession())?.refresh_token).toBe("r");
  // The last request fetched the user, so the submitted code is the one before it.
  expect(sent.at(-2)).toMatchObject({
    line: "POST /v1/auth/flow/f",
    body: { action: "verify_email", payload: { code: "123456" } },
  });
});

// `acceptFlowSession` fails on the 500, so the flow reports "completed" together with the error
// and skips forgetting its token; "f" must remain for another attempt.
test("a completed flow whose user can't be fetched can be tried again", async () => {
  const { flow, auth } = openPage();
  answers = [completed, refusal(500, "oops")];
  const { state, error } = await flow.start({ kind: "signin", email: "a@b", password: "p" });
  expect([state?.status, error?.code]).toEqual(["completed", "oops"]);
  expect([local.getItem(flowKey), await auth.getSession()]).toEqual(["f", null]);
});

test("an abandoned flow is gone in every tab, and a late answer doesn't bring it back", async () => {
  const [first, second] = [openPage(), openPage()];
  answers = [pending, refusal(404, "flow_not_found"), pending];
  await first.flow.start(startSignUp);
  await second.flow.resume();
  // Only a placeholder: the promise's executor runs at once and puts the real `resolve` here
  // before anything calls it.
  let answerLate = (_: Response) => {};
  const late = new Promise<Response>((resolve) => {
    answerLate = resolve;
  });
  answers = [late, new Response(null, { status: 204 })];
  // Not awaited, as its answer is held back. It notes the flow number before `abandon` raises it,
  // so the late answer no longer matches and is dropped without an error.
  const submitted = first.flow.setPassword("long enough");
  await first.flow.abandon();
  answerLate(Response.json(pending));
  expect(await submitted).toEqual({ state: null, error: null });
  expect(local.getItem(flowKey)).toBeNull();
  // The other tab hears of the removal asynchronously, hence the waiting.
  await vi.waitFor(() => expect(second.flow.currentState()).toBeNull());
  expect((await second.flow.resend()).error?.code).toBe("no_active_flow");
});

/**
 * A valid security state; `more` is spread last and so can replace any field, such as the allowed
 * actions.
 */
const review = (version: number, more: object = {}) => ({
  flow_token: "s",
  status: "pending",
  version,
  next_actions: ["verify_code", "verify_mfa", "begin_passkey", "finish_passkey"],
  revoked_session_ids: [],
  ...more,
});

// All four calls are made before the first answer is there. Without the queue, the codes would
// meet no state and be refused. In turn, code "1" carries version 1 and code "2" version 2; the
// third answer then allows only "abandon", so code "3" is refused here and never sent, which
// leaves three requests.
test("security actions wait for one another and carry the version they meet", async () => {
  const { flow } = openPage().security;
  answers = [review(1), review(2), review(3, { next_actions: ["abandon"] })];
  const results = await Promise.all([
    flow.resumeByToken("s"),
    flow.verifyCode("1"),
    flow.verifyCode("2"),
    flow.verifyCode("3"),
  ]);
  expect(sent.map(({ body }) => body)).toEqual([
    {},
    { action: "verify_code", code: "1", version: 1 },
    { action: "verify_code", code: "2", version: 2 },
  ]);
  expect(results.map(({ error }) => error?.code)).toEqual([
    undefined,
    undefined,
    undefined,
    "invalid_flow_action",
  ]);
  expect(sent[1]?.headers.get("X-Security-Token")).toBe("s");
  expect(sent[1]?.headers.get("X-Environment")).toBe("live");
});

// The last column says whether the state and the stored token outlive the failure. Only a flow
// that the service no longer knows is dropped; a refused action even brings a new valid state, and
// its code "invalid_code" becomes the message "invalid code" when the service sends no words.
test.each([
  ["a refused action", review(2, { error_code: "invalid_code" }), "invalid code", true],
  ["an answer that is no flow", { status: "pending" }, "Invalid security flow response", true],
  ["a flow that has expired", refusal(410, "flow_expired"), "flow_expired", false],
  ["a lost line", undefined, "Failed to fetch", true],
])("%s is told to the listeners and never thrown", async (_, answer, message, stays) => {
  const { flow } = openPage().security;
  answers = [review(1)];
  await flow.resumeByToken("s");
  const heard = vi.fn();
  flow.onChange(heard);
  answers = answer ? [answer] : [];
  const { state, error } = await flow.verifyCode("1");
  expect([error?.message, state !== null]).toEqual([message, stays]);
  expect(heard).toHaveBeenLastCalledWith(state, error);
  expect(tab.texts.size).toBe(stays ? 1 : 0);
});

// Neither 500 nor 503 settles whether the continuation was used up, so the record with its key
// stays and both resumes send the same body. The key is 32 random bytes in hex, thus 64 digits.
// Success removes the record.
test("an interrupted exchange is repeated with the same key after a reload", async () => {
  const url = "https://app.example/#iam_security=once";
  answers = [refusal(500, "oops")];
  await openPage().security.flow.continueFromURL(url);
  answers = [refusal(503, "busy"), review(1)];
  const { flow } = openPage().security;
  await flow.resume();
  expect((await flow.resume()).state?.version).toBe(1);
  expect(sent[0]?.body).toEqual({
    continuation_token: "once",
    exchange_key: expect.stringMatching(/^[0-9a-f]{64}$/),
  });
  expect(sent.map(({ body }) => body)).toEqual([sent[0]?.body, sent[0]?.body, sent[0]?.body]);
  expect(tab.getItem(exchangeKey)).toBeNull();
});

// "invalid_token" is final, so the record goes and a resume won't repeat it. The second URL holds
// no continuation and is refused without a request, so the count stays at one.
test("a continuation that is no longer good is forgotten", async () => {
  const { flow } = openPage().security;
  answers = [refusal(400, "invalid_token")];
  expect((await flow.exchange("used")).error?.code).toBe("invalid_token");
  expect(tab.getItem(exchangeKey)).toBeNull();
  expect((await flow.continueFromURL("https://app.example/#/chat")).error?.code).toBe(
    "invalid_token",
  );
  expect(sent.length).toBe(1);
});

test("an approved sign-in proves itself until the next session", async () => {
  const { security, flow, config } = openPage();
  answers = [
    review(1),
    review(2, { status: "completed", outcome: "sign_in_approved" }),
    completed,
    { user: { id: "u" } },
    {},
  ];
  await security.flow.resumeByToken("s");
  await security.flow.verifyCode("1");
  await flow.start({ kind: "signin", email: "a@b", password: "p" });
  await config.getPublicConfig();
  // The security flow's own two requests carry no proof. The approval in the second answer sets it
  // to the flow's token "s"; the sign-in and the fetching of its user send it, and once the
  // session is accepted the config request goes without.
  expect(sent.map(({ headers }) => headers.get("X-Security-Proof"))).toEqual([
    null,
    null,
    "s",
    "s",
    null,
  ]);
});

const bytes = (text: string) => new TextEncoder().encode(text).buffer;
const clientExtensionResults = {};
/**
 * Has no `getTransports`, so a registration is expected to send an empty list of transports.
 */
const credential = (response: object) => ({
  id: "id",
  rawId: bytes("id"),
  type: "public-key",
  response: { clientDataJSON: bytes("{}"), ...response },
  getClientExtensionResults: () => clientExtensionResults,
});

// The bytes of "??>" encode to "Pz8-", where plain base64 would end in "+", and "id" to "aWQ"
// without padding: both show that base64url is used in either direction.
test("passkeys answer the security flow in camel case, the sign-in in snake case", async () => {
  const signed = credential({
    authenticatorData: bytes("data"),
    signature: bytes("??>"),
    userHandle: null,
  });
  const get = vi.fn(async (_: CredentialRequestOptions) => signed);
  const create = vi.fn(async () => credential({ attestationObject: bytes("new") }));
  vi.stubGlobal("navigator", { credentials: { get, create } });
  const challenge = { challenge: "Pz8-", allowCredentials: [{ id: "aWQ", type: "public-key" }] };
  const { auth, security } = openPage();
  answers = [review(1, { challenge }), review(2), review(3, { challenge }), review(4)];
  await security.flow.resumeByToken("s");
  await security.flow.verifyPasskey();
  expect(get.mock.calls[0]?.[0].publicKey).toEqual({
    challenge: bytes("??>"),
    allowCredentials: [{ id: bytes("id"), type: "public-key" }],
  });
  await security.flow.registerRecoveryPasskey();
  const common = { id: "id", rawId: "aWQ", type: "public-key", clientExtensionResults };
  // Of the four requests only two carry a credential; the filter leaves out the resume and
  // "begin_passkey", whose answer brings the challenge for the registration.
  expect(sent.map(({ body }) => body.credential).filter(Boolean)).toEqual([
    {
      ...common,
      response: {
        clientDataJSON: "e30",
        authenticatorData: "ZGF0YQ",
        signature: "Pz8-",
        userHandle: null,
      },
    },
    { ...common, response: { clientDataJSON: "e30", attestationObject: "bmV3", transports: [] } },
  ]);

  // The first answer opens the sign-in with its challenge; the second only lets the request with
  // the credential finish, since that body is what counts.
  answers = [{ challenge_id: "c", publicKey: challenge }, {}];
  await auth.signInWithWebAuthn({ email: "a@b" });
  expect(sent.at(-1)?.body).toEqual({
    challenge_id: "c",
    credential: {
      id: "id",
      raw_id: "aWQ",
      type: "public-key",
      response: {
        client_data_json: "e30",
        authenticator_data: "ZGF0YQ",
        signature: "Pz8-",
        user_handle: null,
      },
    },
  });
});

// The value "1" can be read during the failure only if memory got it while session storage still
// worked. After one failure there is no way back: "2" goes to memory alone and the mended storage
// keeps "1".
test("once session storage fails, memory goes on with all that was written", () => {
  const storage = createSecurityStorage();
  storage.set("a", "1");
  tab.broken = true;
  expect(storage.get("a")).toBe("1");
  tab.broken = false;
  storage.set("a", "2");
  expect([storage.get("a"), tab.getItem("a")]).toEqual(["2", "1"]);
});
