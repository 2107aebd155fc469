/*
 * Runs the real client against a stubbed `fetch` that records what was sent and answers from a
 * queue. One table pins the exact request of a call, a second pins what a caller gets for a given
 * answer, and the tests after them cover behaviour that spans several requests or needs none.
 * `sent` and `answers` are shared by the tests and reset before each one, so a test sets its
 * answers before the call that uses them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createIamClient, type IamClient } from "./iam-client";
import { IamMemoryStorage } from "./storage";

/**
 * The stub looks this variable up at each request, so a test may replace the array halfway to
 * count from there.
 */
let sent: { line: string; headers: Headers }[] = [];
/** What the service answers, one after the other; the last one stays. */
let answers: (Response | object)[] = [];

beforeEach(() => {
  sent = [];
  answers = [{}];
  // Without this global a client can't open a channel, so clients of different tests don't hear
  // each other through one.
  vi.stubGlobal("BroadcastChannel", undefined);
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    // A missing body leaves no trace while an empty one does: `POST /v1/mfa/totp` has none, `POST
    // /v1/auth/signin/anonymous {}` has one. Only undefined is dropped for that reason.
    const line = [init.method, url, init.body].filter((part) => part !== undefined).join(" ");
    // The headers are copied at the moment of sending, so a later change to the request can't
    // alter what was recorded.
    sent.push({ line, headers: new Headers(init.headers) });
    // With `[a, b]` three requests get a, b and b. The queue never runs dry this way, and a test
    // lists only as many answers as differ.
    const answer = (answers.length > 1 ? answers.shift() : answers[0]) ?? {};
    // The body of a `Response` can be read once only. The last answer may be given again, and one
    // object may stand in the queue twice, so a copy goes out. A plain object becomes JSON with
    // status 200.
    return answer instanceof Response ? answer.clone() : Response.json(answer);
  });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * The empty base address makes recorded URLs start at `/v1`, which keeps the expected lines short.
 * Fresh memory storage means that no session or token is carried over from one client to the next.
 */
const newClient = () =>
  createIamClient({ baseUrl: "", clientId: "web", storage: new IamMemoryStorage() });
/**
 * The error sits under `error`, where `iamErrorFromResponse` looks for code and message. The
 * status has to be a failing one, or the answer counts as a success and the error is never read.
 */
const refusal = (status: number, error: object) => Response.json({ error }, { status });

/**
 * Given in camel case as a caller would; the expected lines show the same members as
 * `challenge_id` and `code`.
 */
const code = { challengeId: "c", code: "1" };
const proof = { code: "c", codeVerifier: "v" };
const email = "a@b";

/**
 * The key is both the title and the whole expected request, compared as text, so the order of JSON
 * members counts as well. `operationBody` puts the optional members first and then those sent as
 * null when left out: `resetPassword` without a token gives `new_password`, then `"token":null`,
 * then the challenge. An optional member left undefined vanishes from the JSON. Escaping shows
 * too: `a/b` in a path becomes `a%2Fb`, while a space in a query becomes `+`.
 */
const requests: Record<string, (iam: IamClient) => Promise<unknown>> = {
  'POST /v1/auth/signin/password {"password":"p","email":"a@b","phone":null}': ({ auth }) =>
    auth.signInWithPassword({ email, password: "p" }),
  "POST /v1/auth/signin/anonymous {}": ({ auth }) => auth.signInAnonymously(),
  'POST /v1/auth/signup {"consents":[],"email":"a@b","phone":null,"password":null,"name":null,"locale":null}':
    ({ auth }) => auth.signUp({ email }),
  'POST /v1/auth/otp {"identifier":"a@b","channel":"email","purpose":"signin"}': ({ auth }) =>
    auth.signInWithOtp({ identifier: email }),
  'POST /v1/auth/otp/verify {"challenge_id":"c","code":"1"}': ({ auth }) => auth.verifyOtp(code),
  'POST /v1/auth/magic-link {"email":"a@b","redirect_to":"/x","purpose":"signin"}': ({ auth }) =>
    auth.signInWithMagicLink({ email, redirectTo: "/x" }),
  'POST /v1/auth/magic-link/verify {"token":"t"}': ({ auth }) => auth.verifyMagicLink("t"),
  'POST /v1/auth/email/send {"email":"a@b"}': ({ auth }) => auth.sendEmailVerification({ email }),
  'POST /v1/auth/email/verify {"token":"t","challenge_id":null,"code":null}': ({ auth }) =>
    auth.verifyEmail({ token: "t" }),
  'POST /v1/auth/phone/send {"phone":"7","channel":"sms"}': ({ auth }) =>
    auth.sendPhoneVerification({ phone: "7" }),
  'POST /v1/auth/phone/verify {"challenge_id":"c","code":"1"}': ({ auth }) =>
    auth.verifyPhone(code),
  "GET /v1/auth/oauth": ({ auth }) => auth.listOAuthProviders(),
  'POST /v1/auth/oauth/a%2Fb/unlink {"identity_id":"i"}': ({ auth }) =>
    auth.unlinkOAuth({ provider: "a/b", identityId: "i" }),
  'POST /v1/auth/impersonation {"token":"t"}': ({ auth }) => auth.redeemImpersonation("t"),
  'POST /v1/auth/captcha {"provider":"p","token":"t"}': ({ auth }) =>
    auth.verifyCaptcha({ provider: "p", token: "t" }),
  'POST /v1/auth/code {"grant_type":"auth_code","code":"c","code_verifier":"v"}': ({ auth }) =>
    auth.exchangeCodeForSession(proof),
  'POST /v1/auth/oauth/exchange {"code":"c","code_verifier":"v"}': ({ auth }) =>
    auth.exchangeOAuthCodeForSession(proof),
  'POST /v1/auth/password/forgot {"email":"a@b","captcha_token":"t"}': ({ auth }) =>
    auth.resetPasswordForEmail({ email, captchaToken: "t" }),
  'POST /v1/auth/password/reset {"new_password":"n","token":null,"challenge_id":"c","code":"1"}': ({
    auth,
  }) => auth.resetPassword({ ...code, newPassword: "n" }),
  'POST /v1/auth/step-up {"purpose":null,"required_aal":null,"max_age_seconds":5}': ({ auth }) =>
    auth.stepUp({ maxAgeSeconds: 5 }),
  'POST /v1/auth/mfa/challenge {"flow_token":"f","factor_id":"x","type":"totp"}': ({ auth }) =>
    auth.challengeMfa({ flowToken: "f", factorId: "x", type: "totp" }),
  'POST /v1/auth/mfa/verify {"flow_token":"f","challenge_id":null,"factor_id":null,"code":null,"credential":null,"recovery_code":"r"}':
    ({ auth }) => auth.verifyMfa({ flowToken: "f", recoveryCode: "r" }),
  'POST /v1/auth/group {"group_id":"g"}': ({ auth }) => auth.switchGroup("g"),
  'POST /v1/auth/request-access {"email":"a@b"}': ({ auth }) => auth.requestAccess({ email }),
  'POST /v1/auth/signout-all {"except_current":true}': ({ auth }) =>
    auth.signOutAll({ exceptCurrent: true }),

  'PATCH /v1/users/me {"avatar_url":null}': ({ account }) =>
    account.updateProfile({ avatarUrl: null }),
  'POST /v1/account/deletion {"proof_token":"t"}': ({ account }) =>
    account.deletion.request({ proofToken: "t" }),
  "POST /v1/account/deletion/cancel {}": ({ account }) => account.deletion.cancel(),
  "GET /v1/account/capabilities": ({ account }) => account.getCapabilities(),
  "GET /v1/account/activity?limit=5": ({ account }) =>
    account.getActivity({ limit: 5, cursor: undefined }),
  "GET /v1/account/export/j": ({ account }) => account.getExport("j"),
  "GET /v1/account/consents": ({ account }) => account.getConsents(),
  'POST /v1/account/consents {"accept":[{"key":"terms","version":"2"}]}': ({ account }) =>
    account.acceptConsents([{ key: "terms", version: "2" }]),
  "GET /v1/account/identities": ({ account }) => account.listIdentities(),
  "DELETE /v1/account/identities/i": ({ account }) => account.unlinkIdentity("i"),
  'POST /v1/account/identity-merge {"target_identifier":"a@b"}': ({ account }) =>
    account.startIdentityMerge(email),
  'POST /v1/account/identity-merge/confirm {"challenge_id":"c","code":"1"}': ({ account }) =>
    account.confirmIdentityMerge(code),
  "GET /v1/account/sessions/current": ({ account }) => account.getCurrentSession(),
  'PATCH /v1/account/sessions/s {"device_name":"Desk"}': ({ account }) =>
    account.renameSession("s", "Desk"),
  'POST /v1/account/sessions/s/trust {"duration_seconds":60}': ({ account }) =>
    account.trustSession("s", 60),
  "DELETE /v1/account/sessions/s": ({ account }) => account.revokeSession("s"),
  "POST /v1/account/sessions/revoke-all": ({ account }) => account.revokeAllSessions(),
  'POST /v1/account/sessions/revoke-all {"except_current":false}': ({ account }) =>
    account.revokeAllSessions(false),
  'POST /v1/account/password/check {"password":"p"}': ({ account }) => account.checkPassword("p"),
  'POST /v1/account/password/verify {"password":"p","challenge_id":null}': ({ account }) =>
    account.verifyPassword("p"),
  'POST /v1/account/email {"new_email":"a@b","redirect_to":null,"locale":null}': ({ account }) =>
    account.changeEmailStart({ email }),
  'POST /v1/account/email/verify {"challenge_id":"c","code":"1","token":null}': ({ account }) =>
    account.changeEmailVerify(code),
  "POST /v1/account/email/cancel?token=a+b": ({ account }) => account.changeEmailCancel("a b"),
  'POST /v1/account/phone {"new_phone":"7"}': ({ account }) =>
    account.changePhoneStart({ phone: "7" }),
  'POST /v1/account/phone/verify {"challenge_id":"c","code":"1"}': ({ account }) =>
    account.changePhoneVerify(code),

  "DELETE /v1/invites/i": ({ invites }) => invites.revoke("i"),
  "GET /v1/mfa/factors": ({ mfa }) => mfa.listFactors(),
  "POST /v1/mfa/totp": ({ mfa }) => mfa.enrollTotp(),
  'POST /v1/mfa/totp/verify {"factor_id":"f","code":"1"}': ({ mfa }) =>
    mfa.verifyTotp({ factorId: "f", code: "1" }),
  'POST /v1/mfa/sms {"phone":"7"}': ({ mfa }) => mfa.enrollSms("7"),
  'POST /v1/mfa/email {"email":"a@b"}': ({ mfa }) => mfa.enrollEmail(email),
  'POST /v1/mfa/webauthn/options {"name":"n"}': ({ mfa }) => mfa.enrollWebAuthnOptions("n"),
  'POST /v1/mfa/webauthn/verify {"challenge_id":"c","credential":1}': ({ mfa }) =>
    mfa.enrollWebAuthnVerify({ challengeId: "c", credential: 1 }),
  "POST /v1/mfa/recovery-codes": ({ mfa }) => mfa.generateRecoveryCodes(),
  'POST /v1/mfa/recovery-codes {"regenerate":false}': ({ mfa }) => mfa.generateRecoveryCodes(false),
  "DELETE /v1/mfa/factors/f": ({ mfa }) => mfa.removeFactor("f"),
  "POST /v1/webauthn/options": ({ webauthn }) => webauthn.registerOptions(),
  'POST /v1/webauthn/options {"name":null,"resident_key":"required","user_verification":null}': ({
    webauthn,
  }) => webauthn.registerOptions({ residentKey: "required" }),
  "GET /v1/webauthn/credentials": ({ webauthn }) => webauthn.listCredentials(),
  'PATCH /v1/webauthn/credentials/c {"name":"n"}': ({ webauthn }) =>
    webauthn.renameCredential("c", "n"),
  "DELETE /v1/webauthn/credentials/c": ({ webauthn }) => webauthn.deleteCredential("c"),
  'POST /v1/token/introspect {"token":"t"}': ({ tokens }) => tokens.introspect("t"),
  'POST /v1/token/revoke {"session_id":"s"}': ({ tokens }) => tokens.revoke({ sessionId: "s" }),
  'POST /v1/token/verify {"token":"t","audience":"a"}': ({ tokens }) => tokens.verify("t", "a"),
  "GET /v1/token/current": ({ tokens }) => tokens.getCurrent(),
  "GET /v1/oidc/device?user_code=U": ({ oidc }) => oidc.getDevice("U"),
  'POST /v1/oidc/device/approve {"user_code":"U"}': ({ oidc }) => oidc.approveDevice("U"),
  'POST /v1/oidc/device/deny {"user_code":"U"}': ({ oidc }) => oidc.denyDevice("U"),
  "GET /v1/oidc/interactions/i": ({ oidc }) => oidc.getInteraction("i"),
  'POST /v1/oidc/interactions/i/login {"flow_token":"f"}': ({ oidc }) =>
    oidc.loginInteraction("i", { flowToken: "f" }),
  'POST /v1/oidc/interactions/i/consent {"granted_scopes":["a"],"remember":true}': ({ oidc }) =>
    oidc.consentInteraction("i", { grantedScopes: ["a"], remember: true }),
  'POST /v1/oidc/interactions/i/reject {"error_description":"no"}': ({ oidc }) =>
    oidc.rejectInteraction("i", { errorDescription: "no" }),
  "GET /v1/oidc/grants?limit=1": ({ oidc }) => oidc.listGrants({ limit: 1 }),
  "DELETE /v1/oidc/grants/g": ({ oidc }) => oidc.revokeGrant("g"),
  "GET /v1/security/incidents/i": ({ security }) => security.getIncident("i"),
  'POST /v1/security/devices/d {"action":"untrust"}': ({ security }) =>
    security.updateDevice("d", { action: "untrust" }),
};

test.each(Object.entries(requests))("%s", async (line, call) => {
  // The result is ignored on purpose: the answer is `{}`, so a call that needs a member, such as
  // `signInWithOtp`, gives an error value here. Only a rejected promise would fail the test at
  // this point.
  await call(newClient());
  // Only the last request is compared, because a write may be preceded by one that fetches a CSRF
  // token.
  expect(sent.at(-1)?.line).toBe(line);
});

/**
 * Its answer must hold `challenge_id`, which lets one call show both the renaming of a member and
 * the refusal when it is missing.
 */
const otp = ({ auth }: IamClient) => auth.signInWithOtp({ identifier: email });
/**
 * Shows the error family of invites, which has fallback codes of its own and drops the details
 * that account errors keep.
 */
const invite = ({ invites }: IamClient) => invites.create({ email });

// Each row holds a title, the call, the answer and the part of the result that matters. Members a
// row leaves out aren't checked, but `details: undefined` is a check: it fails once details are
// passed on. In the account row the service sends no message, so the code `step_up_required`
// doubles as one. The `<html>` page is no JSON, so no code can be read from it and the fallback of
// the invites family applies.
test.each<[string, (iam: IamClient) => Promise<unknown>, object, object]>([
  ["renames members", otp, { challenge_id: "c" }, { data: { challengeId: "c" } }],
  [
    "fills in what is missing",
    ({ invites }) => invites.list(),
    { invites: null },
    { data: { invites: [], quota: { cap: 0, used: 0, left: 0 } } },
  ],
  [
    "refuses an answer without a needed member",
    otp,
    {},
    { data: null, error: { message: "challenge id missing", code: "invalid_response" } },
  ],
  [
    "refuses an invite without a quota",
    invite,
    { invite: {} },
    { error: { message: "unexpected invite response", code: "invite_unexpected_response" } },
  ],
  [
    "passes the service's code and sentence on, without details",
    invite,
    refusal(422, { code: "invite_quota_exceeded", message: "No more.", details: { a: 1 } }),
    { error: { message: "No more.", code: "invite_quota_exceeded", details: undefined } },
  ],
  [
    "keeps the details of account errors",
    ({ account }) => account.deletion.request(),
    refusal(403, { code: "step_up_required", details: { security_flow_token: "t" } }),
    { error: { message: "step_up_required", status: 403, details: { security_flow_token: "t" } } },
  ],
  [
    "has an error of its own for the page of a proxy",
    invite,
    new Response("<html>", { status: 502 }),
    { error: { code: "invite_request_failed", status: 502 } },
  ],
  [
    "shows a sentence without a code in the security group",
    ({ security }) => security.listDevices(),
    refusal(500, { message: "Closed." }),
    { error: { message: "Closed.", code: "request_failed" } },
  ],
  [
    "tells the next step of a sign-in",
    ({ auth }) => auth.verifyOtp(code),
    { result_type: "next_step", next_step: "mfa", factors: [1], flow_token: "f" },
    { data: { session: null, nextStep: "mfa", factors: [1], flowToken: "f" }, error: null },
  ],
  [
    "refuses to sign in without usable tokens",
    ({ auth }) => auth.verifyOtp(code),
    { result_type: "authenticated", session: {}, user: { id: "u" } },
    { data: { session: null }, error: { code: "invalid_response" } },
  ],
])("an operation %s", async (_, call, answer, result) => {
  // A queue of one is never used up, so a call that sends several requests gets this same answer
  // to each.
  answers = [answer];
  expect(await call(newClient())).toMatchObject(result);
});

test("a write with a refused CSRF token is repeated once with a new one", async () => {
  const { oidc } = newClient();
  const invalid = refusal(403, { code: "invalid_csrf", message: "second" });
  // In order: token t1, refusal, token t2, refusal. The closing `{}` would answer anything sent
  // after that, so a further attempt would show up as more requests below.
  answers = [{ csrf_token: "t1" }, invalid, { csrf_token: "t2" }, invalid, {}];
  // The second refusal reaches the caller as an ordinary error value; the write isn't tried a
  // third time.
  expect((await oidc.revokeGrant("g")).error?.code).toBe("invalid_csrf");
  // The nulls are the two token requests, which carry no CSRF token themselves. Comparing the
  // whole array also fixes the number of requests at four.
  expect(sent.map(({ headers }) => headers.get("X-Csrf-Token"))).toEqual([null, "t1", null, "t2"]);
  sent = [];
  // Both writes start with t2, although the last write with it was refused: the token is kept
  // until a refusal leads to a new one. Fetching again would put a null into the list.
  await Promise.all([oidc.revokeGrant("g"), oidc.revokeGrant("h")]);
  expect(sent.map(({ headers }) => headers.get("X-Csrf-Token"))).toEqual(["t2", "t2"]);
});

test("a revoked device signs this tab out, an untrusted one doesn't", async () => {
  const iam = newClient();
  const tokens = { access_token: "a", token_type: "Bearer", expires_in: 900 };
  // The tokens name no user, so the session takes it from this answer, which must be in place
  // before the tokens are accepted.
  answers = [{ user: { id: "u" } }];
  await iam.auth.acceptFlowSession(tokens);
  // The same answer serves both updates and says that the device is the current one, so the action
  // alone makes the difference between them.
  answers = [{ current: true, session_ids: [] }];
  await iam.security.updateDevice("d", { action: "untrust" });
  // The queued answer has no user in it, so this one can only come from the session that was kept.
  expect(await iam.auth.getUser()).toEqual({ id: "u" });
  await iam.security.updateDevice("d", { action: "revoke" });
  expect(await iam.auth.getUser()).toBeNull();
});

test("a registered device is recognised in every later request", async () => {
  const iam = newClient();
  // This also answers the configuration request; its content doesn't matter there, only the
  // headers that were sent.
  answers = [{ id: "d", device_token: "token" }];
  await iam.security.registerDevice("Desk");
  await iam.config.getPublicConfig();
  // Registration goes out before there is a token, hence the null; the token from its answer is
  // then sent by a different API group of the same client.
  expect(sent.map(({ headers }) => headers.get("X-Device-Token"))).toEqual([null, "token"]);
});

test("the OAuth address carries what the provider's page needs", async () => {
  // `newClient` won't do here, since its base address is empty. The slash at the end must not be
  // doubled in front of `/v1`.
  const { auth } = createIamClient({ baseUrl: "https://id.example/", clientId: "web" });
  // The redirect contains a `#` that has to arrive as `%23`. Unescaped, it would start the
  // fragment of the outer address, and the rest of the redirect and `state` would never reach the
  // service.
  const start = { provider: "a/b", redirectTo: "https://app.example/#/flow", state: "s" };
  expect(auth.signInWithOAuth(start)).toBe(
    "https://id.example/v1/auth/oauth/a%2Fb/start" +
      "?client_id=web&redirect_to=https%3A%2F%2Fapp.example%2F%23%2Fflow&state=s",
  );
  // Without `redirectTo` the call throws at once instead of returning an error value, so it is
  // wrapped in a function for the matcher to catch it.
  expect(() => auth.linkOAuth({ provider: "p" })).toThrowError(
    expect.objectContaining({ code: "redirect_to_required" }),
  );
});

test("a token's payload is read as UTF-8, and a broken token is nothing", () => {
  const { tokens } = newClient();
  // Both letters take two bytes in UTF-8, so a decoder that turned each byte into a character
  // would give four wrong ones instead of two. The base64url form has no padding, as in a real
  // token.
  const payload = Buffer.from(JSON.stringify({ name: "Ёж" })).toString("base64url");
  // Only the middle part is read, so the parts around it may be any text.
  expect(tokens.decode(`x.${payload}.y`)).toEqual({ name: "Ёж" });
  // The first has no second part, the second has one that isn't base64; both give null rather than
  // an exception.
  expect([tokens.decode("one"), tokens.decode("x.%%%.y")]).toEqual([null, null]);
});
