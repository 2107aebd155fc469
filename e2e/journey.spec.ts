/*
 * Plays two stories in a browser, in English at desktop size and in Russian on a phone:
 * registering, leaving and coming back with a new password, and opening a sign-in link while
 * signed in. Controls are found by the words of the chosen dictionary, so the browser's locale and
 * the dictionary have to agree. Codes and links are read straight from the test service's mailbox.
 * The service starts anew before each test and stops after it, which lets the same address and
 * handles be used again in the next run.
 */
import { type BrowserContextOptions, expect } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import type { TextKey } from "../src/i18n/keys";
import { desktop, openSignedIn, phone } from "./testing/app-page";
import { dictionary } from "./testing/dictionary";
import { test } from "./testing/test";

let service: TestService;
test.beforeEach(async () => {
  service = await startTestService();
});
test.afterEach(() => service.stop());

const newcomers: [string, BrowserContextOptions, Record<string, string>][] = [
  ["in English at a desk", { ...desktop, locale: "en-GB" }, dictionary("en")],
  ["in Russian on a phone", { ...phone, locale: "ru-RU" }, dictionary("ru")],
];

for (const [name, options, texts] of newcomers) {
  test(`a newcomer gets in, leaves, forgets the password and is back, ${name}`, async ({
    browser,
  }) => {
    const email = "nora@ulmera.test";
    const page = await (
      await browser.newContext({ ...options, reducedMotion: "reduce" })
    ).newPage();

    // Newcomers have only the texts on screen and their mailbox.
    const named = (key: TextKey) => ({ name: texts[key] ?? key, exact: true });
    const button = (key: TextKey) => page.getByRole("button", named(key));
    const link = (key: TextKey) => page.getByRole("link", named(key));
    // Takes an input that also carries the label, so a button with the same words doesn't count.
    // Labels match by a part of their text, so several inputs may qualify and the first is used.
    const field = (key: TextKey) =>
      page
        .locator("input")
        .and(page.getByLabel(texts[key] ?? key))
        .first();
    // Serves both registration and the reset. Reading the mailbox doesn't wait for a mail, so the
    // field has to be visible first.
    const enterMailedCode = async () => {
      const code = field("ulmera.security.code.label");
      await expect(code).toBeVisible();
      await code.fill(service.identity.mailbox(email)[0]?.code ?? "");
      await button("ulmera.flow.verify.submit").click();
    };
    const choosePassword = async (password: string) => {
      await field("ulmera.flow.setPassword.newPlaceholder").fill(password);
      await field("ulmera.flow.setPassword.confirmPlaceholder").fill(password);
      await button("common.actions.save").click();
    };
    // Enter reaches the password field, which has the focus since it was filled.
    const signIn = async (password: string) => {
      await field("ulmera.common.identifier.email").fill(email);
      await field("ulmera.auth.login.passwordPlaceholder").fill(password);
      await page.keyboard.press("Enter");
    };
    const isHome = async () => {
      await expect(page.getByRole("dialog")).toBeHidden();
      await expect(page.getByText("Nora Lindt")).toBeVisible();
    };
    const signOut = async () => {
      // The first page covers the chats of a phone.
      if (options.isMobile) await button("common.actions.back").click();
      await button("ulmera.settings.title").click();
      await button("ulmera.settings.nav.signOut").click();
      await button("ulmera.settings.logout.confirm").last().click();
    };

    await page.goto(service.url);
    await link("ulmera.auth.login.register").click();
    await field("ulmera.auth.register.emailPlaceholder").fill(email);
    await expect(page.getByRole("checkbox")).toHaveCount(3);
    await expect(button("common.actions.next")).toBeDisabled();
    // all() takes the boxes that are there at that moment; the count of three above has already
    // waited for them.
    for (const document of await page.getByRole("checkbox").all()) await document.check();
    await button("common.actions.next").click();
    await enterMailedCode();
    await choosePassword("soon forgotten");
    await field("ulmera.app.onboarding.fields.displayName").fill("Nora Lindt");
    await field("ulmera.app.onboarding.fields.username").fill("nora_lindt");
    await button("ulmera.app.onboarding.submit").click();
    await isHome();
    await page.reload();
    await isHome();

    await signOut();
    // Who leaves by themselves isn't told that their session was taken from them.
    await expect(link("ulmera.auth.login.forgotPassword")).toBeVisible();
    // A count of zero passes at once on a page that is still loading, so this check relies on the
    // sign-in page having been awaited above.
    await expect(page.getByText(texts["ulmera.auth.sessionRevoked"] ?? "")).toHaveCount(0);
    await signIn("what was it");
    await expect(page.getByRole("alert")).toBeVisible();
    await link("ulmera.auth.login.forgotPassword").click();
    // A locator is looked up anew at each use, so this one still works after the reload below.
    const address = field("ulmera.auth.forgot.emailPlaceholder");
    // The address typed for the failed sign-in is carried over.
    await expect(address).toHaveValue(email);
    await button("ulmera.auth.forgot.submit").click();
    // Whoever remembers it after all isn't kept here.
    await button("ulmera.flow.backToLogin").click();
    await page.reload();
    await link("ulmera.auth.login.forgotPassword").click();
    await address.fill(email);
    await button("ulmera.auth.forgot.submit").click();
    await enterMailedCode();
    await choosePassword("never forgotten");
    // Choosing the password signs in by itself, without the form. The sign-in further down shows
    // that the new password was really stored.
    await isHome();

    await signOut();
    await signIn("never forgotten");
    await isHome();
  });
}

/** A sign-in that somebody began elsewhere: the address that its mail brings. */
async function mailedLink(email: string): Promise<string> {
  const start = {
    kind: "signin",
    method: "magic_link",
    email,
    redirect_to: `${service.url}#/flow`,
  };
  // The test process sends this itself, so the browser has no part in the flow until it opens the
  // link. The path is joined without a slash, so the service's URL has to end in one.
  await fetch(`${service.url}v1/auth/flow`, { method: "POST", body: JSON.stringify(start) });
  return service.identity.mailbox(email)[0]?.link ?? "";
}

for (const [name, options, texts] of newcomers) {
  test(`a stranger's link takes nobody into another account unasked, ${name}`, async ({
    browser,
  }) => {
    const [anna, oleg] = [
      await service.createUser({ name: "Anna", handle: "anna" }),
      await service.createUser({ name: "Oleg", handle: "oleg" }),
    ];
    const page = await (await browser.newContext(options)).newPage();
    await openSignedIn(page, service, anna);
    // Gives undefined when nobody is signed in: the missing entry is parsed as null, and the
    // optional chain stops there.
    const userId = () =>
      page.evaluate(() => JSON.parse(localStorage.getItem("iam.session") ?? "null")?.user.id);
    const question = page.getByRole("dialog", { name: texts["ulmera.flow.otherAccount.title"] });
    const answer = (key: TextKey) => question.getByRole("button", { name: texts[key] }).click();
    const chats = page.getByRole("region", { name: "Ulmera" });
    // Being attached is enough, as an open page may cover the chats on a phone.
    await expect(chats).toBeAttached();

    await page.goto(await mailedLink(anna.email));
    await expect(chats).toBeAttached();
    // The address is awaited before the count below, so that the absence of a question is judged
    // after the link has been dealt with.
    await expect(page).toHaveURL(/#\/app/);
    await expect(question).toHaveCount(0);

    const link = await mailedLink(oleg.email);
    await page.goto(link);
    // The signed-in account is named with its full address, the link's account with a masked one.
    await expect(question).toContainText("Anna (anna@ulmera.test)");
    await expect(question).toContainText("Oleg (o•••@ulmera.test)");
    // Looks at the address once, without waiting, so it has to follow the checks that wait for the
    // question.
    expect(page.url()).not.toContain("token");
    await answer("ulmera.flow.otherAccount.cancel");
    await expect(question).toHaveCount(0);
    expect(await userId()).toBe(anna.id);

    // What was refused here is still good.
    await page.goto(link);
    await answer("ulmera.flow.otherAccount.confirm");
    // Polls, because the session in storage may change some time after the click.
    await expect.poll(userId).toBe(oleg.id);
    await expect(page).toHaveURL(/#\/app/);
    await expect(chats).toBeAttached();
  });
}
