/*
 * Plays whole security flows through the client that pages use, against one running service:
 * start, prove by a mailed code, act, and check what became of sessions, devices and proofs. Each
 * test makes its own people or support cases, and browsers that share no session, but settings and
 * clock belong to the service that all tests share. So a test that turns protection on turns it
 * off again at its end. Mails are read from the service's mailbox, always the newest, which makes
 * the order of calls matter: a code has to be read before another mail goes to the same address.
 */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { encodeCBOR } from "@levischuck/tiny-cbor";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { createIamClient } from "@/identity/iam-client";
import { minuteMs } from "@/lib/durations";
import { startTestService, type TestService } from "../../testing";
import { authenticatorCode, periodOf } from "./authenticator";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** A browser of its own, as the page has it. Passkeys need a name in its address. */
const newBrowser = () =>
  createIamClient({
    baseUrl: service.url.slice(0, -1).replace("127.0.0.1", "localhost"),
    clientId: "test",
    persistSession: false,
    multiTab: false,
    autoRefresh: false,
  });

type Person = { email: string; password: string };
const passwordOf = ({ email, password }: Person) =>
  ({ kind: "signin", method: "password", email, password }) as const;

async function signIn(person: Person) {
  const browser = newBrowser();
  const { error } = await browser.flow.start(passwordOf(person));
  // Thrown as it came, so that a test can expect a refused sign-in by its `code`.
  if (error) throw error;
  return browser;
}

const newestMail = (to: string) => {
  // The first mail of a box is the newest. Phone numbers have boxes too, which hold their text
  // messages.
  const [mail] = service.identity.mailbox(to);
  if (!mail) throw new Error(`no mail to ${to}`);
  return mail;
};
/**
 * A mail without a code gives an empty text here, which then fails as a wrong code and not as a
 * missing mail.
 */
const codeTo = (to: string) => newestMail(to).code ?? "";
/**
 * The token stands behind the `#` of the link, as in `#iam_security=...`; `slice(1)` cuts that
 * sign off before the rest is read as parameters. A mail without a link makes `new URL("")` throw,
 * so the test stops right there.
 */
const continuationIn = (link: string | undefined) =>
  new URLSearchParams(new URL(link ?? "").hash.slice(1)).get("iam_security") ?? "";

/** Somebody whose account was used on a second, unfamiliar device. */
async function suspiciousScene() {
  const anna = await service.createUser({ name: "Anna" });
  const own = await signIn(anna);
  await own.security.registerDevice("Laptop");
  const other = await signIn(anna);
  const { data } = await own.security.listIncidents();
  const incidentId = data?.data?.[0]?.id ?? "";
  // The mail is picked up now, since the codes sent later would take its place as the newest one.
  return { anna, own, other, incidentId, mail: newestMail(anna.email) };
}

test("a device becomes trusted once its owner has shown a mailed code", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { security, flow } = await signIn(anna);
  const { data } = await security.registerDevice("Laptop");
  const started = await security.flow.start({ deviceId: data?.id });
  expect(started.state).toMatchObject({
    status: "pending",
    step: "verify_identity",
    next_actions: ["verify_code", "abandon"],
    attempts_left: 5,
    revoked_session_ids: [],
  });
  // A mistake costs one of five attempts but keeps the code, so the mail from the start is still
  // good for the next try.
  const wrong = await security.flow.verifyCode("1");
  expect(wrong.error?.code).toBe("invalid_code");
  expect(wrong.state).toMatchObject({ step: "verify_identity", attempts_left: 4 });
  const proven = await security.flow.verifyCode(codeTo(anna.email));
  // Anna has no second factor at this point, so the mailed code leads straight to the review, with
  // no `verify_mfa` between.
  expect(proven.state?.next_actions).toEqual(["trust_device", "abandon"]);
  expect((await security.flow.submit("trust_device")).state?.outcome).toBe("device_trusted");
  const devices = await security.listDevices();
  expect(devices.data?.data).toMatchObject([{ current: true, trusted_until: expect.any(String) }]);

  // From now on it signs in without the checks that others have to pass.
  service.identity.configure({ protection: true });
  service.identity.secondFactor(anna, true);
  // The same browser comes through because its device is trusted; a new one with the same password
  // is stopped by the check.
  expect((await flow.start(passwordOf(anna))).state?.status).toBe("completed");
  await expect(signIn(anna)).rejects.toMatchObject({ code: "step_up_required" });
  service.identity.configure({ protection: false });
});

test("a mailed link leads whoever is signed out to the event, and throws the thief out", async () => {
  const { anna, own, other, mail, incidentId } = await suspiciousScene();
  const { security } = newBrowser();
  // Opening the link ties it to this browser's key, which the last lines of this test rely on.
  await security.flow.exchange(continuationIn(mail.link));
  const { state } = await security.flow.verifyCode(codeTo(anna.email));
  // `toMatchObject` compares the length of arrays, so there must be exactly three sessions. None
  // is left out as the page's own, because this browser isn't signed in.
  expect(state).toMatchObject({
    step: "review",
    incident: { events: [{ outcome: "performed", ip: expect.any(String) }] },
    sessions: [{ id: expect.any(String) }, {}, {}],
  });
  // Without a choice it's the session that the event is about.
  const reported = await security.flow.reportActivity();
  expect(reported.state).toMatchObject({
    step: "restore_access",
    revoked_session_ids: [expect.any(String)],
  });
  expect((await other.account.getProfile()).error?.status).toBe(401);
  expect((await own.account.getProfile()).error).toBeNull();
  await security.flow.setPassword("nobody knows it");
  const done = await security.flow.submit("complete_recovery");
  // `complete` was given no outcome here, so it's null: the status alone says that the recovery is
  // done.
  expect(done.state).toMatchObject({ status: "completed", outcome: null });
  await signIn({ ...anna, password: "nobody knows it" });
  const { data } = await own.security.listIncidents();
  expect(data?.data?.find(({ id }) => id === incidentId)?.status).toBe("resolved");

  // The link was for the page that opened it.
  const late = await newBrowser().security.flow.exchange(continuationIn(mail.link));
  // `openLink` finds another key stored with the link and refuses, although the token in it is
  // right.
  expect(late.error?.code).toBe("invalid_token");
});

test("ending everything ends trust and every session", async () => {
  const { anna, own, other, incidentId } = await suspiciousScene();
  await own.security.flow.start({ incidentId });
  await own.security.flow.verifyCode(codeTo(anna.email));
  const { state } = await own.security.flow.reportActivity({ allSessions: true });
  // With `allSessions` the session that reports is ended too: the same three that the test above
  // lists for a signed-out page, where a report without a choice ends one.
  expect(state?.revoked_session_ids).toHaveLength(3);
  expect(await own.auth.getSession()).toBeNull();
  expect((await other.account.getProfile()).error?.status).toBe(401);
  // The flow goes on without a session.
  expect((await own.security.flow.submit("complete_recovery")).state?.status).toBe("completed");
});

test("what a check allows is allowed once, and only that", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { account, security } = await signIn(anna);
  // Asking without a proof is what opens the check: the refusal carries the token of a new flow.
  const demand = async () => {
    const { error } = await account.deletion.request({});
    return String(error?.details?.security_flow_token);
  };
  await security.flow.resumeByToken(await demand());
  // The flow's own token is the proof. It's worth nothing until the flow has ended with
  // `deletion_authorized`, which the next line shows by trying it too early.
  const proofToken = security.flow.currentState()?.flow_token;
  expect((await account.deletion.request({ proofToken })).error?.code).toBe("step_up_required");
  // The early try opened one more flow, but `demandProof` mails nothing, so the newest code still
  // belongs to the flow resumed above.
  await security.flow.verifyCode(codeTo(anna.email));
  await security.flow.submit("authorize_deletion");
  expect((await account.deletion.request({ proofToken })).data?.status).toBe("pending");
  // Spending a proof removes its flow along with the tokens, so the same token can't carry a
  // second step, not even the one that undoes the first.
  expect((await account.deletion.cancel({ proofToken })).error?.code).toBe("step_up_required");
});

test("a protected sign-in is approved by a code and then goes through", async () => {
  const anna = await service.createUser({ name: "Anna" });
  service.identity.configure({ protection: true });
  const { flow, security } = newBrowser();
  const { error } = await flow.start(passwordOf(anna));
  // Resuming is what sends the code: `createFlow` only stores the flow, and `progress` mails once
  // the flow is looked at.
  const { state } = await security.flow.resumeByToken(String(error?.details?.security_flow_token));
  expect(state?.step).toBe("verify_contact");
  const approved = await security.flow.verifyCode(codeTo(anna.email));
  // No action has to be submitted. A `sign_in` flow that reaches the review is completed by
  // `progress` at once.
  expect(approved.state?.outcome).toBe("sign_in_approved");
  expect((await flow.start(passwordOf(anna))).state?.status).toBe("completed");
  service.identity.configure({ protection: false });
});

test("an authenticator's code and a recovery code are good once", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { secret, recoveryCodes } = service.identity.addAuthenticator(anna);
  const { security } = await signIn(anna);
  const { data } = await security.registerDevice("Laptop");
  // Every call begins a flow of its own and takes it past the mailed code, up to the second
  // factor.
  const begin = async () => {
    await security.flow.start({ deviceId: data?.id });
    return (await security.flow.verifyCode(codeTo(anna.email))).state;
  };
  const state = await begin();
  // One entry though three factors are stored: the two recovery codes aren't offered as a choice,
  // only as an action.
  expect(state).toMatchObject({
    step: "verify_mfa",
    next_actions: ["verify_mfa", "verify_recovery_code", "abandon"],
    factors: [{ type: "totp" }],
  });
  const answer = {
    factor_id: state?.factors?.[0]?.id,
    code: authenticatorCode(secret, periodOf(service.clock.now())),
  };
  const submit = async (action: "verify_mfa" | "verify_recovery_code", payload: object) =>
    (await security.flow.submit(action, payload)).state?.step;
  expect(await submit("verify_mfa", answer)).toBe("review");
  await begin();
  // The first use set `used` to the code's period, and the update asks for `used < period`. With
  // period 100 that is 0 < 100 the first time and 100 < 100 the second, so no row changes and the
  // step stays. It would stay in period 101 too, where the code is still found as the one before.
  expect(await submit("verify_mfa", answer)).toBe("verify_mfa");
  const [code = ""] = recoveryCodes;
  // A wrong answer to the authenticator doesn't bar the other way within the same flow.
  expect(await submit("verify_recovery_code", { code })).toBe("review");
  await begin();
  // Using a recovery code deletes its row, so the second time there is nothing to match.
  expect(await submit("verify_recovery_code", { code })).toBe("verify_mfa");
});

const sha256 = (data: string | Uint8Array) => createHash("sha256").update(data).digest();
const base64url = (data: string | Uint8Array) => Buffer.from(data).toString("base64url");

/** A passkey on a device: it signs for the page that asks, as the standard has it. */
class Passkey {
  /**
   * The curve has to be P-256, as it's the only one that `passkeys.ts` takes for elliptic keys.
   */
  readonly #keys = generateKeyPairSync("ec", { namedCurve: "P-256" });
  readonly id = base64url("my passkey");

  /**
   * The origin goes into the client data, and its host name into the authenticator data. A wrong
   * one therefore fails both checks.
   */
  constructor(readonly origin: string) {}

  #clientData(type: string, { challenge }: SecurityFlowState) {
    const data = { type, challenge: challenge?.challenge, origin: this.origin };
    return Buffer.from(JSON.stringify(data));
  }

  /**
   * 32 bytes of hash, one byte of flags with the bit for a present user, and four zero bytes make
   * a head of 37. Signing in needs no more than that; `create` puts the new key behind it.
   */
  #data(...rest: Uint8Array[]) {
    const head = Buffer.concat([
      sha256(new URL(this.origin).hostname),
      Buffer.from([1, 0, 0, 0, 0]),
    ]);
    return Buffer.concat([head, ...rest]);
  }

  create(state: SecurityFlowState) {
    const { x = "", y = "" } = this.#keys.publicKey.export({ format: "jwk" });
    // `readNewPasskey` takes the algorithm from member 3, where -7 stands for the elliptic kind,
    // and the two coordinates from -2 and -3.
    const key = new Map<string | number, number | Uint8Array>([
      [1, 2],
      [3, -7],
      [-1, 1],
      [-2, new Uint8Array(Buffer.from(x, "base64url"))],
      [-3, new Uint8Array(Buffer.from(y, "base64url"))],
    ]);
    const id = Buffer.from(this.id, "base64url");
    // The 16 empty bytes bring the head from 37 to 53, where the reader expects two bytes with the
    // length of the id. The id has 10 bytes, so it fills 55 to 64 and the key begins at 65. The
    // length is written into the second byte alone, which does for ids of up to 255 bytes.
    const authData = this.#data(Buffer.alloc(16), Buffer.from([0, id.length]), id, encodeCBOR(key));
    // `authData` is the one entry that the service reads of an attestation, so the others are left
    // out.
    const attestation = encodeCBOR(new Map([["authData", new Uint8Array(authData)]]));
    const clientDataJSON = base64url(this.#clientData("webauthn.create", state));
    return { id: this.id, response: { clientDataJSON, attestationObject: base64url(attestation) } };
  }

  sign(state: SecurityFlowState) {
    const [clientData, data] = [this.#clientData("webauthn.get", state), this.#data()];
    // The client data is made once and used for both the hash and the answer, as the service
    // hashes the very bytes that it's sent. `sign` below is the function of `node:crypto`; the
    // method of that name could only be reached through `this`.
    const signed = Buffer.concat([data, sha256(clientData)]);
    const response = {
      clientDataJSON: base64url(clientData),
      authenticatorData: base64url(data),
      signature: base64url(sign("sha256", signed, this.#keys.privateKey)),
    };
    return { id: this.id, response };
  }
}

test("a passkey made while restoring access is asked for from then on", async () => {
  const { anna, own, incidentId } = await suspiciousScene();
  const { flow } = own.security;
  // The origin must be the one that the browser's requests come from, so the number is replaced
  // just as in `newBrowser`.
  const passkey = new Passkey(new URL(service.url).origin.replace("127.0.0.1", "localhost"));
  await flow.start({ incidentId });
  await flow.verifyCode(codeTo(anna.email));
  await flow.reportActivity();
  const begun = await flow.submit("begin_passkey");
  expect(begun.state?.challenge).toMatchObject({ rp: { id: "localhost" } });
  // It answers the right challenge, so the foreign origin is the only thing that can get it
  // refused.
  const elsewhere = new Passkey("http://elsewhere.test").create(begun.state as SecurityFlowState);
  const refused = await flow.submit("finish_passkey", { credential: elsewhere });
  expect(refused.error?.code).toBe("invalid_passkey");
  // Taken from a new answer, so that the passkey is made for the challenge that holds now.
  const again = await flow.submit("begin_passkey");
  const credential = passkey.create(again.state as SecurityFlowState);
  const made = await flow.submit("finish_passkey", { credential });
  expect(made.state?.next_actions).not.toContain("begin_passkey");
  await flow.submit("complete_recovery");

  await flow.start({ incidentId });
  const asked = (await flow.verifyCode(codeTo(anna.email))).state as SecurityFlowState;
  // The account has a passkey now, so the mailed code no longer leads to the review by itself.
  expect(asked).toMatchObject({ step: "verify_mfa", factors: [{ id: "passkey" }] });
  const answer = async (state: SecurityFlowState) =>
    (await flow.submit("verify_mfa", { factor_id: "passkey", credential: passkey.sign(state) }))
      .state as SecurityFlowState;
  const stale = await answer({ ...asked, challenge: { challenge: "another" } });
  expect(stale.step).toBe("verify_mfa");
  // `stale` is what came back after the refusal, so it carries the challenge that the service
  // expects, and the same passkey gets through with it.
  expect((await answer(stale)).step).toBe("review");
});

test("a new phone is proven by its code before it signs in", async () => {
  const { anna, own, incidentId } = await suspiciousScene();
  const { flow } = own.security;
  await flow.start({ incidentId });
  await flow.verifyCode(codeTo(anna.email));
  // Where nobody signs in by phone none is asked for.
  expect((await flow.reportActivity()).state?.next_actions).not.toContain("set_phone");
  service.identity.configure({ methods: ["password", "phone"] });
  // The settings are read anew for each request; resuming brings the state with `set_phone` in
  // reach.
  await flow.resume();
  const malformed = await flow.submit("set_phone", { contact: "12" });
  expect(malformed.error?.code).toBe("invalid_phone");
  const phone = "+79005550199";
  // Written with spaces and dashes, yet the code is looked up under the plain number, so the
  // service has to store that form.
  const sent = await flow.submit("set_phone", { contact: "+7 900 555-01-99" });
  expect(sent.state?.contact_masked).toBe("••• 0199");
  await flow.submit("verify_phone", { code: codeTo(phone) });
  service.identity.configure({ methods: ["phone"] });
  const begun = await newBrowser().flow.start({ kind: "signin", method: "phone_otp", phone });
  expect(begun.state?.step).toBe("verify_phone");
  expect(codeTo(phone)).toMatch(/^\d{6}$/);
});

test("who can't prove anything writes to support, and comes back by its mail", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { security } = await signIn(anna);
  const { data } = await security.registerDevice("Laptop");
  await security.flow.start({ deviceId: data?.id });
  // Five mistakes bring `attemptsLeft` from 5 to 0, after which only support can help.
  for (let tries = 0; tries < 5; tries++) await security.flow.verifyCode("x");
  expect(security.flow.currentState()).toMatchObject({ step: "support_required" });
  const contact = "anna.elsewhere@ulmera.test";
  const asked = await security.flow.requestSupport({ contact, message: "My mail is gone" });
  expect(asked.state).toMatchObject({ step: "awaiting_support", case: { messages: [{}] } });

  const caseId = asked.state?.case?.id ?? "";
  service.identity.answerSupport(caseId, "We know you now.", "approved");
  const { flow } = newBrowser().security;
  const back = await flow.exchange(continuationIn(newestMail(contact).link));
  expect(back.state).toMatchObject({ step: "restore_access" });
  // Access that support has given back can't be closed as it is: a new password comes first, as
  // below.
  expect(back.state?.next_actions).not.toContain("complete_recovery");
  // The page that asked may be somebody else's: it only hears how the case went.
  expect((await security.flow.resume()).state).toMatchObject({
    step: "awaiting_support",
    next_actions: ["support_message", "abandon"],
    case: { messages: [{}, { message: "We know you now." }] },
  });
  await flow.setPassword("a new beginning");
  await flow.submit("complete_recovery");
  await signIn({ ...anna, password: "a new beginning" });
});

test("who writes to support without end has to wait for an answer", async () => {
  const { flow } = newBrowser().security;
  const { state } = await flow.recover({ identifier: "me", contact: "me@ulmera.test" });
  const write = async () =>
    (await flow.submit("support_message", { message: "Well?" })).error?.code;
  // Twenty messages go through and the next one is refused, until an answer from support makes
  // room again.
  for (let count = 0; count < 20; count++) expect(await write()).toBeUndefined();
  expect(await write()).toBe("wait_for_support");
  // Without a decision as third argument the case stays undecided, so the person can go on
  // writing.
  service.identity.answerSupport(state?.case?.id ?? "", "Patience.");
  await flow.resume();
  expect(await write()).toBeUndefined();
});

test("support answers for accounts that nobody has as for any other", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const recover = async (identifier: string) => {
    const { flow } = newBrowser().security;
    const { state } = await flow.recover({ identifier, contact: "help@ulmera.test" });
    // Token and case differ between any two flows. All the rest must be equal, or the answer would
    // tell which addresses have an account.
    const { flow_token, case: asked, ...rest } = state ?? {};
    return { rest, asked };
  };
  const nobody = await recover("nobody@ulmera.test");
  expect(nobody.rest).toEqual((await recover(anna.email)).rest);
  service.identity.answerSupport(nobody.asked?.id ?? "", "We can't find you.", "rejected");
  const { flow } = newBrowser().security;
  const { state } = await flow.exchange(continuationIn(newestMail("help@ulmera.test").link));
  // The flow has ended, but its case is still shown because of this outcome. The single message is
  // support's own, since `recover` was given none.
  expect(state).toMatchObject({
    outcome: "support_rejected",
    case: { messages: [{ author: "support" }] },
  });
});

test("a flow that nobody goes on with expires, and an unknown one is none", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { security } = await signIn(anna);
  const { data } = await security.registerDevice("Laptop");
  await security.flow.start({ deviceId: data?.id });
  // A code can be sent again 30 seconds after the last one, and the clock has hardly moved.
  expect((await security.flow.resend()).error?.code).toBe("resend_too_early");
  service.clock.advance(30 * minuteMs);
  // Thirty minutes are the patience of a page, and the very end counts as over (`now >=
  // expiresAtMs`). Even the right code comes too late then.
  expect((await security.flow.verifyCode(codeTo(anna.email))).state?.status).toBe("expired");
  expect((await security.flow.resumeByToken("made up")).error?.code).toBe("flow_not_found");
});
