/*
 * Checks how a session is kept, shared between tabs and ended, and how the flows of signing in go
 * on after a reload. The tests open a development page whose global identityPage gives access to
 * the client and to the events it reported. The service's identity side is told how to behave: how
 * long tokens live, which requests fail, which sessions end. Refused refreshes are gathered from
 * the network, so a test can also prove that none or just one took place.
 */
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import { test } from "./testing/test";

let service: TestService;
/** Refresh requests that the service refused. */
let refused: string[];

test.beforeEach(async ({ context }) => {
  service = await startTestService({ pages: "dev" });
  refused = [];
  // Listens on the whole context, so refreshes from any of its tabs are counted. A busy answer
  // such as 503 is no refusal and isn't recorded.
  context.on("response", (response) => {
    const isRefresh = response.url().includes("/token/refresh");
    if (isRefresh && [400, 401].includes(response.status())) refused.push(response.url());
  });
});
test.afterEach(() => service.stop());

async function openTab(context: BrowserContext, address = "dev/session.html"): Promise<Page> {
  const page = await context.newPage();
  // A relative address is resolved against the service, while a complete one, such as a link from
  // a mail, is taken as it is.
  await page.goto(new URL(address, service.url).href);
  await expect(page.getByRole("heading")).toBeVisible();
  return page;
}

/**
 * The function runs inside the page, where identityPage lives, and the test receives a copy of the
 * events up to now.
 */
const eventsOf = (page: Page) => page.evaluate(() => identityPage.events);

async function signIn(page: Page, { email, password }: { email: string; password: string }) {
  await page.getByLabel("Email").fill(email);
  await page.getByLabel("Password").fill(password);
  await page.getByRole("button", { name: "Sign in" }).click();
  await expect(page.getByRole("heading")).toHaveText(`Signed in as ${email}`);
}

test("two tabs share a session whose tokens live shortly and are good once", async ({
  context,
}) => {
  const seconds = 4;
  service.identity.tokenLifetime(seconds);
  // With refresh tokens that are good once, two tabs that both used the same one would earn a
  // refusal, which the last line of the test would show.
  service.identity.strictRefresh(true);
  const anna = await service.createUser({ name: "Anna" });
  const tabs = [await openTab(context), await openTab(context)] as const;
  await signIn(tabs[0], anna);
  // 4 times 3000 is 12 seconds, three lifetimes of a token, so the session lasts only if it is
  // renewed on the way.
  await tabs[0].waitForTimeout(seconds * 3000);
  for (const tab of tabs) {
    await expect(tab.getByRole("heading")).toHaveText(`Signed in as ${anna.email}`);
    expect(await eventsOf(tab)).not.toContain("SIGNED_OUT");
    // The heading could be out of date; a request that is answered shows that this tab holds a
    // token that works.
    expect(await tab.evaluate(() => identityPage.iamClient.account.getProfile())).toMatchObject({
      data: { user: { id: anna.id } },
    });
  }
  expect(refused).toEqual([]);
});

test("a busy service, a sleeping page and a lost line sign nobody out", async ({ context }) => {
  service.identity.tokenLifetime(2);
  const anna = await service.createUser({ name: "Anna" });
  const page = await openTab(context);
  await signIn(page, anna);
  // Polls until the session is as expected. No session at all counts as not fresh, the same as one
  // that has run out.
  const expectFresh = (isFresh: boolean) =>
    expect
      .poll(() =>
        page.evaluate(async () => {
          const session = await identityPage.iamClient.auth.getSession();
          return session !== null && session.expires_at > Date.now();
        }),
      )
      .toBe(isFresh);

  // Three refusals in a row outlast the token's two seconds. The session has to go stale first and
  // then recover by itself, without signing in again.
  service.identity.identityNext({ path: "/v1/auth/token/refresh", times: 3, status: 503 });
  await expectFresh(false);
  await expectFresh(true);

  const debug = await context.newCDPSession(page);
  await debug.send("Page.setWebLifecycleState", { state: "frozen" });
  // The wait runs in the test, since the timers of a frozen page stand still. Four seconds are
  // twice the token's lifetime, so it has run out when the page wakes.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  await debug.send("Page.setWebLifecycleState", { state: "active" });
  await expectFresh(true);

  await context.setOffline(true);
  await expectFresh(false);
  await context.setOffline(false);
  await expectFresh(true);
  expect(await eventsOf(page)).not.toContain("SIGNED_OUT");
});

test("an ended session signs out every tab, once", async ({ context }) => {
  service.identity.tokenLifetime(2);
  const anna = await service.createUser({ name: "Anna" });
  const tabs = [await openTab(context), await openTab(context), await openTab(context)] as const;
  await signIn(tabs[0], anna);
  const { data } = await tabs[0].evaluate(() => identityPage.iamClient.account.listSessions());
  for (const { id } of data?.data ?? []) service.identity.revokeSession(id);
  for (const tab of tabs) await expect(tab.getByRole("heading")).toHaveText("Signed out");
  // Leaves time for a second, unwanted event to arrive before the events are counted.
  await tabs[0].waitForTimeout(1000);
  for (const tab of tabs) {
    expect((await eventsOf(tab)).filter((event) => event === "SIGNED_OUT")).toHaveLength(1);
  }
  // Three tabs lost the session but one request was refused: the tabs share the answer instead of
  // each asking.
  expect(refused).toHaveLength(1);
});

/** What the steps of a flow ask for, as a person with a mailbox answers them. */
async function answerStep(page: Page, address: string) {
  const step = await page.evaluate(() => identityPage.iamClient.flow.currentState()?.step);
  // Codes sent to a phone are read from the same place, with the number as the address.
  const code = service.identity.mailbox(address)[0]?.code;
  // Step and code are handed over as an argument, because a function that runs in the page can't
  // see the test's variables.
  await page.evaluate(
    ({ step, code }) => {
      const { flow } = identityPage.iamClient;
      const consents = flow.currentState()?.consents_required;
      if (step === "accept_consents") return flow.submit(step, { consents });
      if (step === "set_password") return flow.setPassword("long enough");
      // The second factor is submitted under a shorter name than its step has; the other steps
      // that take a code use their own.
      return flow.submit(step === "mfa_required" ? "mfa" : String(step), { code });
    },
    { step, code },
  );
}

const password = "ulmera-demo";
const [email, phone] = ["anna@ulmera.test", "+70000000001"];
/**
 * Each entry holds the words for the test's title, the input that starts the flow and the steps
 * expected in order. The constant assertion keeps the literal types that the client's input needs.
 */
const flows = [
  ["a password and a second factor", { kind: "signin", email, password }, ["mfa_required"]],
  ["a mailed code", { kind: "signin", method: "magic_link", email }, ["verify_email"]],
  ["a texted code", { kind: "signin", method: "phone_otp", phone }, ["verify_phone"]],
  ["a forgotten password", { kind: "recovery", email }, ["verify_email", "set_password"]],
  [
    "a new account",
    { kind: "signup", email: "new@ulmera.test" },
    ["verify_email", "accept_consents", "set_password"],
  ],
] as const;

for (const [name, start, expected] of flows) {
  test(`signing in by ${name} survives a reload at each step`, async ({ context }) => {
    const anna = await service.identity.createUser({ name: "Anna", email, phone, password });
    // Only the first flow has a password in its input, so the second factor is switched on there
    // and off for the rest.
    service.identity.secondFactor(anna, "password" in start);
    service.identity.configure({ methods: ["password", "magic_link", "phone"] });
    const page = await openTab(context);
    await page.evaluate((input) => identityPage.iamClient.flow.start(input), start);
    for (const step of expected) {
      // Reloading before every answer forces the page to take the flow up again from what it has
      // stored.
      await page.reload();
      await expect(page.getByText(`Flow: ${step}`)).toBeVisible();
      await answerStep(page, "phone" in start ? phone : start.email);
    }
    await expect(page.getByRole("heading")).toContainText("Signed in");
  });
}

test("a link from the mailbox signs in where it is opened, and only there", async ({ browser }) => {
  const anna = await service.createUser({ name: "Anna" });
  // Two separate contexts share no storage, like two different browsers, so signing in through the
  // link can't reach the first page that way.
  const page = await openTab(await browser.newContext());
  await page.evaluate((email) => {
    const { iamClient, authRedirectUrl } = identityPage;
    const redirectTo = authRedirectUrl("/flow");
    return iamClient.flow.start({ kind: "signin", method: "magic_link", email, redirectTo });
  }, anna.email);
  const link = service.identity.mailbox(anna.email)[0]?.link ?? "";
  const other = await openTab(await browser.newContext(), link);
  await expect(other.getByRole("heading")).toHaveText(`Signed in as ${anna.email}`);
  // The pattern allows nothing between the page and the fragment, nor after it, so what the link
  // carried must be gone from the address.
  await expect(other).toHaveURL(/session\.html#\/flow$/);

  // Whoever asked for the mail may be somebody else. It's the code that lets that page go on.
  await page.reload();
  await expect(page.getByText("Flow: verify_email")).toBeVisible();
  await expect(page.getByRole("heading")).toHaveText("Signed out");
  // The code still has to work after the link from the mail was used elsewhere.
  await answerStep(page, anna.email);
  await expect(page.getByRole("heading")).toHaveText(`Signed in as ${anna.email}`);
});
