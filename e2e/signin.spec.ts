/*
 * Drives the sign-in page in a browser against a test service that is started anew for each test,
 * so a test may reconfigure, kill or restart it freely. The loop at the bottom registers the same
 * four tests twice, for an English desktop and for a Russian phone, with the dictionary to match.
 * Tests act through a Visitor, which turns text keys into the words on the page, and they take
 * codes and links from the service's mailbox instead of real mail.
 */
import { type BrowserContextOptions, expect, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import type { TextKey } from "../src/i18n/keys";
import { dictionary } from "./testing/dictionary";
import { test } from "./testing/test";

const password = "correct horse";

/** Somebody before the page: they see its texts, their mailbox, and nothing else. */
class Visitor {
  constructor(
    readonly page: Page,
    readonly service: TestService,
    readonly texts: Record<string, string>,
  ) {}

  /**
   * The address goes behind the hash: "/auth" opens dev/signin.html#/auth. On a page that is
   * already there, another address would change just the hash and load no new document.
   */
  async open(address: string) {
    await this.page.goto(new URL(`dev/signin.html#${address}`, this.service.url).href);
  }

  /**
   * A key without a text stands for itself, so a locator that finds nothing names the missing key
   * in its error.
   */
  text(key: TextKey): string {
    return this.texts[key] ?? key;
  }

  button(key: TextKey) {
    return this.page.getByRole("button", { name: this.text(key), exact: true });
  }

  link(key: TextKey) {
    return this.page.getByRole("link", { name: this.text(key), exact: true });
  }

  field(key: TextKey) {
    return this.page.getByLabel(this.text(key), { exact: true });
  }

  /**
   * Unlike the locators above, this one also matches part of a longer text, whatever its case. Two
   * matching elements would fail the check.
   */
  sees(key: TextKey) {
    return expect(this.page.getByText(this.text(key))).toBeVisible();
  }

  async enterCode(code: string) {
    await this.field("ulmera.security.code.label").fill(code);
    await this.button("ulmera.flow.verify.submit").click();
  }

  /** Looks for the code once the page asks for it: then it has been sent. */
  async enterMailedCode(address: string) {
    await expect(this.field("ulmera.security.code.label")).toBeVisible();
    // The mailbox is read once, without waiting. If there is no mail, an empty code is entered and
    // the test fails at a later step.
    await this.enterCode(this.service.identity.mailbox(address)[0]?.code ?? "");
  }

  async acceptDocuments() {
    const boxes = this.page.getByRole("checkbox");
    // all() takes the boxes that are there at that moment and doesn't wait. Without the count
    // before it, the loop could run over none of them and pass.
    await expect(boxes).toHaveCount(3);
    for (const box of await boxes.all()) await box.check();
  }

  async choosePassword(chosen: string) {
    await this.field("ulmera.flow.setPassword.newPlaceholder").fill(chosen);
    await this.field("ulmera.flow.setPassword.confirmPlaceholder").fill(chosen);
    await this.button("common.actions.save").click();
  }

  async signIn(address: string, secret: string) {
    await this.field("ulmera.common.identifier.email").fill(address);
    await this.field("ulmera.auth.login.passwordPlaceholder").fill(secret);
    // Enter goes to whatever has the focus, which is the password field that was filled last.
    await this.page.keyboard.press("Enter");
  }

  /**
   * The page must have a single heading, with the address as its whole text. The place is the
   * address inside the app at which the visitor should arrive, "/app" unless a link led elsewhere.
   */
  async isSignedIn(address: string, place = "/app") {
    await expect(this.page.getByRole("heading")).toHaveText(address);
    await expect(this.page.getByText(place, { exact: true })).toBeVisible();
  }

  signOut() {
    return this.page.getByRole("button", { name: "Sign out" }).click();
  }
}

/** The link in the mail by which a member invites somebody. */
async function mailedInvite(service: TestService, email: string): Promise<string> {
  // The inviting member is created here, so a caller needs nobody signed in. The invite goes
  // straight to the service with that member's token, and the result is empty if no mail has
  // reached the invited address.
  const { session } = await service.createUser({ name: "Anna" });
  await fetch(new URL("v1/invites", service.url), {
    method: "POST",
    headers: {
      Authorization: `Bearer ${session.access_token}`,
      "Content-Type": "application/json",
    },
    body: JSON.stringify({ email, redirect_to: new URL("dev/signin.html", service.url).href }),
  });
  return service.identity.mailbox(email)[0]?.link ?? "";
}

const desk: BrowserContextOptions = { viewport: { width: 1440, height: 900 } };
const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  isMobile: true,
  hasTouch: true,
};
/**
 * The names become titles of test groups. They must differ, since Playwright refuses two tests
 * with the same full title in one file.
 */
const visitors = [
  { name: "in English at a desk", options: { ...desk, locale: "en-GB" }, texts: dictionary("en") },
  {
    name: "in Russian on a phone",
    options: { ...phone, locale: "ru-RU" },
    texts: dictionary("ru"),
  },
];

for (const { name, options, texts } of visitors) {
  test.describe(name, () => {
    let service: TestService;
    let visitor: Visitor;

    test.beforeEach(async ({ browser }) => {
      service = await startTestService({ pages: "dev" });
      // The context is made by hand because its options change with the visitor. Reduced motion
      // asks the page to do without its animations.
      const page = await (
        await browser.newContext({ ...options, reducedMotion: "reduce" })
      ).newPage();
      visitor = new Visitor(page, service, texts);
    });
    test.afterEach(() => service.stop());

    test("a link opened before signing in is where it leads, past a second factor", async () => {
      const anna = await service.createUser({ name: "Anna" });
      service.identity.secondFactor(anna, true);
      await visitor.open("/@studio_notes?panel=info");
      await visitor.signIn(anna.email, anna.password);
      // Waiting for the alert makes sure that the wrong code has been answered before the right
      // one is typed.
      await visitor.enterCode("000000");
      await expect(visitor.page.getByRole("alert")).toBeVisible();
      // The refused code is selected: typing replaces it.
      const code = service.identity.mailbox(anna.email)[0]?.code ?? "";
      // Keys go to the focused element as they would from a person. fill() would empty the field
      // by itself and so hide it if the refused code were no longer focused and selected.
      await visitor.page.keyboard.type(code);
      await visitor.page.keyboard.press("Enter");
      await visitor.isSignedIn(anna.email, "/@studio_notes");
    });

    test("a link that led to a registration is followed from the mail too, in another browser", async ({
      browser,
    }) => {
      const address = "nora@ulmera.test";
      await visitor.open("/@studio_notes");
      await visitor.link("ulmera.auth.login.register").click();
      await visitor.field("ulmera.auth.register.emailPlaceholder").fill(address);
      await visitor.acceptDocuments();
      await visitor.button("common.actions.next").click();
      // The page asks for the code once the mail has gone out, and the mailbox below is read
      // without waiting.
      await expect(visitor.field("ulmera.security.code.label")).toBeVisible();

      const page = await (await browser.newContext(options)).newPage();
      const reader = new Visitor(page, service, texts);
      await page.goto(service.identity.mailbox(address)[0]?.link ?? "");
      await reader.choosePassword(password);
      await reader.isSignedIn(address, "/@studio_notes");
    });

    test("an invitation opens a service that is closed to others", async () => {
      service.identity.configure({ registration: "invite_only" });
      const address = "guest@ulmera.test";
      await visitor.open("/register");
      await visitor.field("ulmera.auth.register.emailPlaceholder").fill(address);
      await visitor.field("ulmera.auth.register.inviteCodePlaceholder").fill("inv_guessed");
      await visitor.acceptDocuments();
      await visitor.button("common.actions.next").click();
      await visitor.sees("ulmera.flow.blocked.inviteInvalid");
      await visitor.button("ulmera.flow.blocked.enterCode").click();
      // A locator is looked up anew at each use, so this one still works after the page has gone
      // to the invitation link.
      const codeField = visitor.field("ulmera.auth.register.inviteCodePlaceholder");
      await expect(codeField).toHaveValue("inv_guessed");

      await visitor.page.goto(await mailedInvite(service, address));
      // The code from the link must take the place of the guessed one, which the way back from the
      // refusal had kept.
      await expect(codeField).not.toHaveValue("inv_guessed");
      await visitor.acceptDocuments();
      await visitor.button("common.actions.next").click();
      await visitor.enterMailedCode(address);
      await visitor.choosePassword(password);
      await visitor.isSignedIn(address);
    });

    test("a service that is gone takes nothing away and is found again", async () => {
      const anna = await service.createUser({ name: "Anna" });
      await visitor.open("/auth");
      await expect(visitor.button("ulmera.auth.login.submit")).toBeVisible();
      // The form has already loaded, so what fails now is the sign-in and not the page itself.
      await service.kill();
      await visitor.signIn(anna.email, anna.password);
      await visitor.sees("ulmera.errors.network");
      await service.restart();
      // Only the button is pressed, and nothing is filled in again: signing in succeeds only if
      // the form kept the address and the password through the failure.
      await visitor.button("ulmera.auth.login.submit").click();
      await visitor.isSignedIn(anna.email);

      await visitor.signOut();
      await expect(visitor.button("ulmera.auth.login.submit")).toBeVisible();
      // This time the service runs and a single request fails, while the page is loading.
      await visitor.page.route("**/v1/config", (route) => route.abort());
      await visitor.page.reload();
      await visitor.sees("ulmera.errors.network");
      // No reload follows, so the open page has to recover by itself before the sign-in can
      // succeed.
      await visitor.page.unroute("**/v1/config");
      await visitor.signIn(anna.email, anna.password);
      await visitor.isSignedIn(anna.email);
    });
  });
}
