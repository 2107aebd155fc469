/*
 * Drives sign-in, sign-up, recovery, invitations and account protection from end to end, through
 * the same client that the page uses, against a service started once for the whole run. Codes and
 * links are read from the service's own mailbox, and time passes only as far as this needs it, by
 * moving the service's clock forward. The tests share that service with its clock, users and
 * settings, so they use addresses of their own, and one that changes the registration mode or the
 * protection sets it again before it ends. Most flows follow one path: a start, a proof by code or
 * link, the remaining steps, then a look at whom the browser is signed in as.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { createIamClient } from "@/identity/iam-client";
import { dayMs, minuteMs } from "@/lib/durations";
import { startTestService, type TestService } from "../../testing";

/**
 * Set in `beforeAll`, so whatever reads it has to be a function or run inside a test.
 */
let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** A browser of its own, as the page has it. */
const newBrowser = () =>
  createIamClient({
    baseUrl: service.url.slice(0, -1),
    clientId: "test",
    persistSession: false,
    multiTab: false,
    autoRefresh: false,
  });
/**
 * Relies on the mailbox listing the newest mail first. It throws when there is none, so that a
 * missing mail fails here and not later as a wrong code.
 */
const newestMail = (to: string) => {
  const [mail] = service.identity.mailbox(to);
  if (!mail) throw new Error(`no mail to ${to}`);
  return mail;
};
/**
 * The order matters: `consents_required` is compared with this list item by item.
 */
const consents = ["terms", "acceptable_use", "privacy"].map((key) => ({ key, version: "1" }));
/**
 * The fragment is there on purpose: a link has to carry its parameters in the query before it and
 * leave the fragment as it was.
 */
const page = () => `${service.url}#/flow`;

test("signing up proves the address, takes the documents and a password, and signs in", async () => {
  const { flow, auth } = newBrowser();
  const email = "Nora@ulmera.test";
  const started = await flow.start({ kind: "signup", email, redirectTo: page(), locale: "en" });
  expect(started.state).toMatchObject({
    status: "pending",
    step: "verify_email",
    next_actions: ["verify_email"],
    challenge: { attempts_left: 5 },
    contact: { email_masked: "n•••@ulmera.test" },
  });
  // A wrong code is no failed request. `checkCode` keeps the flow at its step, lowers the attempts
  // from 5 to 4 and puts the error into the state.
  const wrong = await flow.submit("verify_email", { code: "1" });
  expect(wrong.state).toMatchObject({
    step: "verify_email",
    challenge: { attempts_left: 4 },
    error: { code: "invalid_code" },
  });
  // Skipping ahead does nothing.
  const skipped = await flow.setPassword("long enough");
  expect(skipped.state).toMatchObject({ step: "verify_email", error: { code: "step_changed" } });

  // The refused step above used up no code, so the one from the mail still works.
  const verified = await flow.submit("verify_email", { code: newestMail(email).code });
  expect(verified.state).toMatchObject({ step: "accept_consents", consents_required: consents });
  const accepted = await flow.submit("accept_consents", { consents });
  expect(accepted.state?.step).toBe("set_password");
  // "short" has 5 characters of the 8 needed. `readAction` throws before `act` is reached, so the
  // flow still stands at this step, and the next password, with 11 characters, completes it.
  const weak = await flow.setPassword("short");
  expect(weak.error).toMatchObject({ code: "weak_password", status: 422 });
  expect(weak.error?.message).toBe("The password must have at least 8 characters.");
  const done = await flow.setPassword("long enough");
  expect(done.state?.status).toBe("completed");
  const user = await auth.getUser();
  expect(user).toMatchObject({ email: "nora@ulmera.test", name: "nora" });
  expect(service.engine.tables.users.has(user?.id ?? "")).toBe(true);

  // The same spelling with a capital letter is still taken, as accounts are looked up by the
  // normalized address.
  const again = await newBrowser().flow.start({ kind: "signup", email });
  expect(again.error).toMatchObject({ code: "email_taken" });
});

/** Opens the link of a mail, as the page does: of the newest one, unless it's given. */
async function openLink(to: string, browser = newBrowser(), { link: address } = newestMail(to)) {
  // Defaults are evaluated anew for each call: without a browser the link opens in a fresh one,
  // and the newest mail is looked up only if the caller passes none.
  const link = new URL(address ?? "");
  expect(link.origin + link.pathname + link.hash).toBe(page());
  // The flow's token only leads to the flow; the address is proven by the second token. That one
  // is sent only while the step asks for it, so a link can also be opened when the flow is further
  // on or gone.
  const { state } = await browser.flow.resumeByToken(link.searchParams.get("flow") ?? "");
  if (state?.step === "verify_email") {
    await browser.flow.verifyEmail({ token: link.searchParams.get("email_token") ?? "" });
  }
  return browser;
}

test("a password is recovered in whichever browser the mail is opened", async () => {
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const { flow } = newBrowser();
  // The browser that asks for the recovery is never used to finish it; `other` gets there by the
  // mail alone.
  await flow.start({ kind: "recovery", email: anna.email, redirectTo: page() });
  const other = await openLink(anna.email);
  expect(other.flow.currentState()?.step).toBe("set_password");
  // The same link leads to the same place.
  await openLink(anna.email, other);
  expect(other.flow.currentState()?.step).toBe("set_password");
  await other.flow.setPassword("another one");
  // Whoever recovers an account throws everybody else out.
  const { data } = await other.account.listSessions();
  // The list has to match in length too, so the session that `createUser` made is gone and only
  // the recovering browser's is left.
  expect(data).toMatchObject({ data: [{ current: true }] });
  const signIn = { kind: "signin", method: "password", email: "@anna" } as const;
  const old = await flow.start({ ...signIn, password: anna.password });
  // No `locale` was given here, unlike in the sign-up above, and the message then comes in
  // Russian.
  expect(old.error).toMatchObject({
    code: "invalid_credentials",
    message: "Неверный логин или пароль.",
  });
  const fresh = await flow.start({ ...signIn, password: "another one" });
  expect(fresh.state?.status).toBe("completed");
});

test.each(["signin", "signup", "recovery"] as const)(
  "%s: a mail's link opens the account to whoever opens it, and not to whoever asked for it",
  async (kind) => {
    const email = `owner.${kind}@ulmera.test`;
    // A sign-up needs an address that is still free; the other two kinds need an account to lead
    // to.
    if (kind !== "signup") await service.identity.createUser({ name: "Owner", email });
    const asker = newBrowser();
    const start = { kind, method: "magic_link", email, redirectTo: page() } as const;
    const asked = (await asker.flow.start(start)).state?.flow_token ?? "";
    const owner = await openLink(email);
    // The asker comes back with its own flow token after the link was opened elsewhere. Its flow
    // has to stand where it stood: otherwise anybody could enter a stranger's address and wait for
    // the owner to click.
    const waiting = await asker.flow.resumeByToken(asked);
    expect(waiting.state).toMatchObject({ status: "pending", step: "verify_email", session: null });
    expect(await asker.auth.getSession()).toBeNull();

    // Whoever reads mail on the phone can still type the code on the laptop.
    if (kind === "signup") {
      // The owner finishes first, so the account exists by the time the asker types the code, and
      // both have to end up as the same user.
      await owner.flow.submit("accept_consents", { consents });
      await owner.flow.setPassword("long enough");
    }
    const { code } = newestMail(email);
    const typed = await asker.flow.submit("verify_email", { code });
    // A recovery still needs a new password after the code, so there is no user to compare yet.
    if (kind === "recovery") expect(typed.state?.step).toBe("set_password");
    else expect((await asker.auth.getUser())?.id).toBe((await owner.auth.getUser())?.id);
  },
);

/**
 * The browser that asks is dropped at once. Whoever is signed in later came by the link, not by
 * having asked.
 */
const signInByMail = ({ email }: { email: string }) =>
  newBrowser().flow.start({ kind: "signin", method: "magic_link", email, redirectTo: page() });

test("one link signs in a phone and a laptop, and neither throws the other out", async () => {
  const anna = await service.createUser({ name: "Two devices" });
  await signInByMail(anna);
  const devices = [await openLink(anna.email), await openLink(anna.email)] as const;
  // The refreshes alternate for three rounds, so that a refresh in one browser that ended the
  // other's session would show in the next round.
  for (let round = 0; round < 3; round++) {
    for (const { auth } of devices) {
      await auth.refreshSession();
      expect((await auth.getUser())?.id).toBe(anna.id);
    }
  }
  const { data } = await devices[0].account.listSessions();
  // One session from `createUser` and one for each of the two browsers; the browser that asked for
  // the mail has none.
  expect(data?.data).toHaveLength(3);
  // It lives as long as for one of them, and no longer than they stay.
  service.clock.advance(6 * minuteMs);
  // Six minutes after the first opening the link still works. After twelve it doesn't, although
  // the latest opening is only six minutes old: opening a link again doesn't prolong it.
  expect(await (await openLink(anna.email)).auth.getUser()).not.toBeNull();
  service.clock.advance(6 * minuteMs);
  expect(await (await openLink(anna.email)).auth.getUser()).toBeNull();

  await signInByMail(anna);
  const library = await openLink(anna.email);
  await openLink(anna.email);
  await library.auth.signOut();
  // One of the two browsers is still signed in, yet the sign-out of the other is enough to end the
  // link.
  expect(await (await openLink(anna.email)).auth.getUser()).toBeNull();
});

test("an opened link opens nothing after a new password, nor past a second factor", async () => {
  const careful = await service.createUser({ name: "Careful" });
  await signInByMail(careful);
  // Kept for the end of the test: stopping at the second factor sends a mail of its own, and
  // `newestMail` would then find that one.
  const mail = newestMail(careful.email);
  const { auth } = await openLink(careful.email);
  service.identity.secondFactor(careful, true);
  const thief = await openLink(careful.email);
  expect(thief.flow.currentState()?.step).toBe("mfa_required");
  // Switched off again, so that the last refusal can only come from the new password.
  service.identity.secondFactor(careful, false);
  const { password: currentPassword } = careful;
  await auth.updatePassword({ currentPassword, newPassword: "a better one" });
  const late = await openLink(careful.email, newBrowser(), mail);
  // The flow is gone, so resuming finds no state, and nobody is signed in.
  expect([late.flow.currentState(), await late.auth.getUser()]).toEqual([null, null]);
});

test("a link names whom it signs in, and only to whoever has the mail", async () => {
  const { id, email } = await service.createUser({ name: "Named" });
  const { state } = await signInByMail({ email });
  // Whoever merely typed the address learns nothing about the account behind it; the token from
  // the mail does show it below.
  expect(state).toMatchObject({ account: null });
  const token = new URL(newestMail(email).link ?? "").searchParams.get("flow") ?? "";
  const { flow } = newBrowser();
  expect(await flow.look(token)).toMatchObject({
    step: "verify_email",
    account: { id, name: "Named" },
  });
  // Looking at a flow doesn't make it this browser's current one.
  expect(flow.currentState()).toBeNull();
});

test("a sign-up keeps only documents that there are", async () => {
  const { flow } = newBrowser();
  const email = "collector@ulmera.test";
  await flow.start({ kind: "signup", email });
  await flow.submit("verify_email", { code: newestMail(email).code });
  const invented = Array.from({ length: 1000 }, (_, index) => ({
    key: `no ${index}`,
    version: "1",
  }));
  // Sent twice, because a flow adds to the consents it has: neither invented documents nor
  // repeated ones may pile up. `acceptedConsents` goes through the existing documents, not through
  // what was sent, and `act` merges by a set.
  for (let tries = 0; tries < 2; tries++) {
    const { state } = await flow.submit("accept_consents", {
      consents: [...invented, consents[0]],
    });
    expect(state?.consents_required).toEqual(consents.slice(1));
  }
  // Measures the stored flow itself, as the answer wouldn't show what it has grown to. A thousand
  // invented keys would take more than 4000 characters.
  const { longest } = service.engine.database.one<{ longest: number }>(
    "SELECT MAX(length(body)) AS longest FROM auth_flows",
  ) ?? { longest: 0 };
  expect(longest).toBeLessThan(2000);
});

test("an address that nobody has looks like any other", async () => {
  const { email } = await service.createUser({ name: "Known" });
  const start = async (address: string) => {
    const { flow } = newBrowser();
    const input = { kind: "signin", method: "magic_link", email: address } as const;
    const { state } = await flow.start(input);
    // These differ between any two flows or show the typed address, so they are left out; of the
    // challenge only the number of attempts is compared.
    const { flow_token, expires_at, challenge, contact, ...rest } = state ?? {};
    return { ...rest, attempts: challenge?.attempts_left };
  };
  expect(await start("nobody@ulmera.test")).toEqual(await start(email));
  // The answer looks alike, but only the known address gets a mail.
  expect(service.identity.mailbox("nobody@ulmera.test")).toEqual([]);
  expect(newestMail(email).code).toMatch(/^\d{6}$/);
});

test("a code can be sent again after a while, tried five times, and ends with its flow", async () => {
  const { email } = await service.createUser({ name: "Slow" });
  const { flow } = newBrowser();
  const start = () => flow.start({ kind: "signin", method: "magic_link", email });
  await start();
  const first = newestMail(email).code;
  expect((await flow.resend()).error).toMatchObject({ code: "resend_too_early", status: 429 });
  service.engine.clock.advance(30_000);
  expect((await flow.resend()).state?.step).toBe("verify_email");
  // If both codes happened to be equal, the first would still be right, so it's only tried as a
  // stale one when they differ.
  if (newestMail(email).code !== first) {
    const stale = await flow.submit("verify_email", { code: first });
    expect(stale.state?.error?.code).toBe("invalid_code");
  }
  // The stale code took the attempts from 5 to 4; these four take them to 0, and `checkCode`
  // aborts the flow.
  for (let tries = 0; tries < 4; tries++) await flow.submit("verify_email", { code: "x" });
  expect(flow.currentState()?.status).toBe("aborted");

  await start();
  service.engine.clock.advance(30 * minuteMs);
  // The code is the right one: it's the flow's age alone that ends it.
  const late = await flow.submit("verify_email", { code: newestMail(email).code });
  expect(late.state?.status).toBe("expired");
});

test("nobody guesses a password or a code for long, nor learns by it who is here", async () => {
  const { email, password } = await service.createUser({ name: "Wanted" });
  const { flow } = newBrowser();
  const guess = async (address: string, guessed = "a guess") => {
    const input = { kind: "signin", method: "password", email: address } as const;
    const { error } = await newBrowser().flow.start({ ...input, password: guessed });
    return error?.code;
  };
  for (const address of [email, "nobody@ulmera.test"]) {
    // All twelve are sent at once. `countAttempt` counts before the password is judged, so exactly
    // ten are judged and two refused, for a known address and an unknown one alike.
    const told = await Promise.all(Array.from({ length: 12 }, () => guess(address)));
    expect(told.filter((code) => code === "invalid_credentials")).toHaveLength(10);
    expect(told.filter((code) => code === "too_many_attempts")).toHaveLength(2);
  }
  // Even the right password is refused while the count stands, or a guesser would notice having
  // found it.
  expect(await guess(email, password)).toBe("too_many_attempts");
  // Further tries raise the count but leave `untilMs` as the first one set it, so 15 minutes later
  // the row is deleted and counting starts anew.
  service.clock.advance(15 * minuteMs);
  expect(await guess(email, password)).toBeUndefined();

  // Two flows with five wrong codes each make ten tries. The third flow has a fresh challenge and
  // the right code, but its try is the eleventh: starting over doesn't reset the count.
  for (let flows = 0; flows < 2; flows++) {
    await flow.start({ kind: "recovery", email });
    for (let tries = 0; tries < 5; tries++) await flow.submit("verify_email", { code: "x" });
  }
  await flow.start({ kind: "recovery", email });
  const { code } = newestMail(email);
  const { error } = await flow.submit("verify_email", { code });
  expect(error).toMatchObject({ code: "too_many_attempts", status: 429 });
});

test("whoever guesses a password keeps its owner out of no browser that the account knows", async () => {
  const { email, password } = await service.createUser({ name: "Besieged" });
  const { flow, auth, security } = newBrowser();
  const input = { kind: "signin", method: "password", email } as const;
  await flow.start({ ...input, password });
  // Makes this browser known to the account, which has to outlast the sign-out that follows.
  await security.registerDevice("Laptop");
  await auth.signOut();
  for (let tries = 0; tries < 11; tries++) {
    await newBrowser().flow.start({ ...input, password: "a guess" });
  }
  // After eleven guesses the right password is refused in an unknown browser, while the registered
  // one still gets in.
  expect((await newBrowser().flow.start({ ...input, password })).error?.status).toBe(429);
  expect((await flow.start({ ...input, password })).state?.status).toBe("completed");
});

test("a new password ends what had begun with the old one", async () => {
  const { email, password, sessionId } = await service.createUser({ name: "Quick" });
  const thief = newBrowser();
  await thief.flow.start({ kind: "recovery", email });
  // Read now, because the security flow below sends a newer mail to the same address.
  const { code } = newestMail(email);
  const { flow, auth, security } = newBrowser();
  await flow.start({ kind: "signin", method: "password", email, password });
  await security.flow.start({ sessionId });
  await security.flow.verifyCode(newestMail(email).code ?? "");
  await auth.updatePassword({ currentPassword: password, newPassword: "a better one" });
  const late = await thief.flow.submit("verify_email", { code });
  // `endFlowsOf` ends both kinds: the recovery begun by somebody else, and the security flow that
  // was already proven.
  expect(late.error?.code).toBe("flow_not_found");
  expect((await security.flow.reportActivity()).error?.code).toBe("flow_not_found");
});

test("a phone signs in by an SMS", async () => {
  service.identity.configure({ methods: ["phone"] });
  // Written with spaces and dashes on purpose: `normalPhone` turns it into "+79005550102", by
  // which the sign-in and the mailbox find it.
  const phone = "+7 900 555-01-02";
  const { id } = await service.identity.createUser({ name: "Phone", phone });
  const { flow, auth } = newBrowser();
  const { state } = await flow.start({
    kind: "signin",
    method: "phone_otp",
    phone: "+79005550102",
  });
  expect(state).toMatchObject({ step: "verify_phone", contact: { phone_masked: "••• 0102" } });
  const [sms] = service.identity.mailbox("+79005550102");
  expect(sms).toMatchObject({ channel: "sms" });
  await flow.submit("verify_phone", { code: sms?.code });
  expect((await auth.getUser())?.id).toBe(id);

  // A stranger names another address beside the number each time, and a link beside the code.
  const refusals = new Set<string | undefined>();
  // Three flows with five tries make 15, past the ten allowed. The refusal has to come although
  // the address differs each time, so the count can't hang on what the stranger adds.
  for (let flows = 0; flows < 3; flows++) {
    const stranger = newBrowser().flow;
    const email = `${flows}@invented.test`;
    await stranger.start({ kind: "signin", method: "phone_otp", phone, email });
    for (let tries = 0; tries < 5; tries++) {
      const { error } = await stranger.submit("verify_phone", { code: "x", token: "x" });
      refusals.add(error?.code);
    }
  }
  expect(refusals).toContain("too_many_attempts");

  // Later tests sign in by password and mail, so these are offered again; the phone no longer is,
  // which the next start checks.
  service.identity.configure({ methods: ["password", "email", "magic_link"] });
  const { error } = await flow.start({ kind: "signin", method: "phone_otp", phone });
  expect(error).toMatchObject({ code: "method_not_offered", details: { field: "method" } });
});

test("a second factor and a demanded check stand between the password and the session", async () => {
  const { id, email, password } = await service.createUser({ name: "Careful" });
  const { flow, auth } = newBrowser();
  const start = () => flow.start({ kind: "signin", method: "password", email, password });
  service.identity.secondFactor({ id }, true);
  expect((await start()).state).toMatchObject({ step: "mfa_required", next_actions: ["mfa"] });
  // The password alone gave no session; the code for the second factor comes by mail.
  const passed = await flow.submit("mfa", { code: newestMail(email).code });
  expect(passed.state?.status).toBe("completed");

  service.identity.secondFactor({ id }, false);
  service.identity.configure({ protection: true });
  const { error } = await start();
  expect(error).toMatchObject({ code: "step_up_required", status: 403 });
  // The demand names a security flow, and its token serves as the proof. Holding it isn't enough:
  // the next start is refused until the step-up has been approved.
  const proof = String(error?.details?.security_flow_token);
  auth.setSecuritySignInProof(proof);
  expect((await start()).error?.code).toBe("step_up_required");
  service.identity.approveStepUp(proof);
  expect((await start()).state?.status).toBe("completed");
  // Left on, it would demand a check from every later sign-in in an untrusted browser.
  service.identity.configure({ protection: false });
});

test("an invitation costs a place only while somebody may come by it", async () => {
  const host = await service.createUser({ name: "Host of few" });
  const { flow, invites } = newBrowser();
  await flow.start({ kind: "signin", email: host.email, password: host.password });
  const left = async () => (await invites.list()).data?.quota.left;
  // A refused invitation costs nothing: all 5 places are still left afterwards.
  expect((await invites.create({ email: host.email })).error?.code).toBe("email_taken");
  expect(await left()).toBe(5);
  const { data } = await invites.create({ email: "one@ulmera.test" });
  await invites.create({ email: "two@ulmera.test" });
  expect(await left()).toBe(3);
  // Two invitations left 3 of 5 places. Revoking one gives its place back at once; the other one's
  // returns when it has run out, 31 days later.
  await invites.revoke(data?.invite.id ?? "");
  expect(await left()).toBe(4);
  service.clock.advance(31 * dayMs);
  await flow.start({ kind: "signin", email: host.email, password: host.password });
  expect(await left()).toBe(5);
});

test("who may register follows the mode of the service", async () => {
  const host = await service.createUser({ name: "Host" });
  const hostBrowser = newBrowser();
  await hostBrowser.flow.start({ kind: "signin", email: host.email, password: host.password });
  const invited = await hostBrowser.invites.create({ email: "guest@ulmera.test" });
  // An invitation carries its token in the fragment, unlike the links of flows, which have theirs
  // in the query.
  const inviteToken = new URL(newestMail("guest@ulmera.test").link ?? "").hash.split("=")[1] ?? "";
  expect(invited.data).toMatchObject({
    invite: { invite_token: inviteToken },
    quota: { cap: 5, used: 1, left: 4 },
  });

  const { flow } = newBrowser();
  const stepOf = async (email: string, token?: string) => {
    const { state } = await flow.start({ kind: "signup", email, inviteToken: token });
    // The refusals of a mode stand in the flow's state, so an error there takes precedence over
    // the step.
    return state?.error?.code ?? state?.step;
  };
  service.identity.configure({ registration: "closed" });
  expect(await stepOf("guest@ulmera.test")).toBe("registration_closed");
  service.identity.configure({ registration: "invite_only" });
  // An invited address isn't enough without the token, nor the token with another address: both
  // have to belong together.
  expect(await stepOf("guest@ulmera.test")).toBe("invite_required");
  expect(await stepOf("thief@ulmera.test", inviteToken)).toBe("invite_invalid");
  expect(await stepOf("guest@ulmera.test", inviteToken)).toBe("verify_email");

  service.identity.configure({ registration: "request_access" });
  expect(await stepOf("patient@ulmera.test")).toBe("request_access");
  const asked = await flow.submit("request_access", { reason: "Friends are here" });
  expect(asked.state?.step).toBe("awaiting_approval");
  service.identity.approveAccess("patient@ulmera.test");
  // The approval happens outside the browser, so the flow is fetched again by its token to see
  // that it has moved on.
  expect((await flow.resumeByToken(asked.state?.flow_token ?? "")).state?.step).toBe(
    "verify_email",
  );
  service.identity.configure({ registration: "open" });
});
