/*
 * Walks through the security of an account in the browser: sessions, devices, password, address,
 * mailed links, passkeys and deletion. The whole set runs once for each entry of people, so every
 * step finds its controls by text key and not by wording. Before each test a new service gets one
 * user, and a visitor signs in as her. Codes and links come from the mailbox of the test service,
 * which the tests also use to switch protection on or to add an authenticator.
 */
import AxeBuilder from "@axe-core/playwright";
import { type Browser, type BrowserContextOptions, expect, type Page } from "@playwright/test";
import { authenticatorCode, periodOf } from "../service/identity/security-flow/authenticator";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import type { TextKey } from "../src/i18n/keys";
import { dictionary } from "./testing/dictionary";
import { test } from "./testing/test";

/** Somebody before the page, who reads its texts and their mail. */
class Visitor {
  constructor(
    readonly page: Page,
    readonly service: TestService,
    readonly texts: Record<string, string>,
  ) {}

  /**
   * A key without a text is returned as it is, so a failed search names the key that is lacking.
   */
  text(key: TextKey): string {
    return this.texts[key] ?? key;
  }

  button(key: TextKey) {
    return this.page.getByRole("button", { name: this.text(key), exact: true });
  }

  field(key: TextKey) {
    return this.page.getByLabel(this.text(key), { exact: true });
  }

  /**
   * Returns the promise of the check, which has to be awaited. The text may be part of a longer
   * one, but it must match a single element.
   */
  sees(key: TextKey) {
    return expect(this.page.getByText(this.text(key))).toBeVisible();
  }

  /** A section of the settings page. */
  section(name: "sessions" | "devices" | "incidents" | "deleteAccount") {
    // A section is found by its translated title, which has to be the accessible name of its
    // region.
    const title = this.text(`ulmera.settings.security.${name}.title`);
    return this.page.getByRole("region", { name: title, exact: true });
  }

  /**
   * Takes only the two credentials, so a test can pass a changed address or password. A password
   * input has no textbox role, so the first textbox is the one for the address. Enter goes to the
   * password field, which was filled last.
   */
  async signIn({ email, password }: Pick<TestUser, "email" | "password">) {
    await this.page.getByRole("textbox").first().fill(email);
    await this.page.locator("input[type=password]").fill(password);
    await this.page.keyboard.press("Enter");
  }

  async openSettings() {
    await this.page.goto(`${this.service.url}#/app?settings=security`);
    const entry = this.button("ulmera.settings.nav.security");
    await expect(entry).toBeVisible();
    // A phone shows the list first.
    if (!(await entry.getAttribute("aria-current"))) await entry.click();
    await this.sees("ulmera.settings.security.changePassword.description");
  }

  /** Enters the newest code that was sent to an address, once the page asks for it. */
  async enterCode(address: string) {
    // The mailbox is read only once, when the field is filled. Waiting for the field first keeps
    // it from being read before the page has got as far as asking.
    await expect(this.field("ulmera.security.code.label")).toBeVisible();
    // Mails without a code, such as those that only carry a link, are passed over.
    await this.field("ulmera.security.code.label").fill(
      this.service.identity.mailbox(address).find(({ code }) => code)?.code ?? "",
    );
    await this.page.keyboard.press("Enter");
  }
}

/** Texts that can't be read, controls without a name and the like. What still fades in can't be yet. */
async function expectAccessible(page: Page, part = "body") {
  const barriers = async () => {
    // Legacy mode keeps the analysis within this page instead of opening a blank one for it.
    // Frames of another origin are left out.
    const { violations } = await new AxeBuilder({ page }).setLegacyMode().include(part).analyze();
    const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ""));
    // The rule and the markup of its first element are enough for a failure to show where to look.
    return serious.map(({ id, nodes }) => [id, nodes[0]?.html]);
  };
  // Analyses afresh until nothing is left, since text that is still fading in has too little
  // contrast for a moment.
  await expect.poll(barriers).toEqual([]);
}

/**
 * The language must fit the locale: the page chooses its texts by one, and the tests look them up
 * by the other. The narrow viewport also brings up the layout where settings begin with their
 * list.
 */
const people: { name: string; options: BrowserContextOptions; language: "en" | "ru" }[] = [
  {
    name: "in English at a desk",
    options: { viewport: { width: 1440, height: 900 }, locale: "en-GB" },
    language: "en",
  },
  {
    name: "in Russian on a phone",
    options: {
      viewport: { width: 390, height: 844 },
      isMobile: true,
      hasTouch: true,
      locale: "ru-RU",
    },
    language: "ru",
  },
];

for (const { name, options, language } of people) {
  test.describe(name, () => {
    let service: TestService;
    let anna: TestUser;
    let visitor: Visitor;

    const newVisitor = async (browser: Browser) => {
      // A context of its own shares no storage with the others, so each visitor counts as another
      // browser.
      const context = await browser.newContext({ ...options, reducedMotion: "reduce" });
      const page = await context.newPage();
      // Without a listener Playwright dismisses native dialogs, which would answer no to a
      // confirmation.
      page.on("dialog", (question) => question.accept());
      return new Visitor(page, service, dictionary(language));
    };
    /** Signed in, with the device known to the service. */
    const signedIn = async (browser: Browser, password = anna.password) => {
      const newcomer = await newVisitor(browser);
      // The wait begins before the sign-in, since the answer could otherwise pass unnoticed. Tests
      // that go on to devices or mails rely on the device having been reported by then.
      const isKnown = newcomer.page.waitForResponse(
        (response) =>
          response.url().endsWith("/security/devices") && response.request().method() === "POST",
      );
      await newcomer.page.goto(service.url);
      await newcomer.signIn({ email: anna.email, password });
      await isKnown;
      return newcomer;
    };

    test.beforeEach(async ({ browser }) => {
      service = await startTestService();
      anna = await service.createUser({ name: "Anna", handle: "anna" });
      visitor = await signedIn(browser);
    });
    test.afterEach(() => service.stop());

    test("another browser is signed out, and so is one's own with its device", async ({
      browser,
    }) => {
      const other = await signedIn(browser);
      await visitor.openSettings();
      await expectAccessible(visitor.page);
      const sessions = visitor.section("sessions").getByRole("listitem");
      // Two browsers have signed in, yet the list holds three sessions. Revoking the others must
      // leave just the one of this page.
      await expect(sessions).toHaveCount(3);
      await visitor.button("ulmera.settings.security.sessions.revokeOthers").click();
      await expect(sessions).toHaveCount(1);
      // The other page isn't reloaded, so it has to notice the end of its session by itself.
      await other.sees("ulmera.auth.sessionRevoked");
      await expect(other.button("ulmera.auth.login.submit")).toBeVisible();
      const own = visitor
        .section("devices")
        .getByRole("listitem")
        .filter({ hasText: visitor.text("ulmera.settings.security.devices.thisDevice") });
      const revoke = visitor.text("ulmera.settings.security.devices.revoke");
      // Revoking the device in use ends its session as well, which is why the login form comes up
      // here.
      await own.getByRole("button", { name: revoke }).click();
      await expect(visitor.button("ulmera.auth.login.submit")).toBeVisible();
    });

    test("password and address are changed, and both sign in from then on", async ({ browser }) => {
      const { page } = visitor;
      await visitor.openSettings();
      const password = "ulmera.settings.security.changePassword.";
      // Two things are wrong at first: the current password, and "long" against "long enough". The
      // mismatch is reported first. Once the two agree, the wrong current password is what raises
      // the alert.
      await visitor.field(`${password}currentPassword`).fill("a guess");
      await visitor.field(`${password}newPassword`).fill("long enough");
      await visitor.field(`${password}confirmPassword`).fill("long");
      await visitor.button(`${password}submit`).click();
      await visitor.sees("ulmera.settings.security.errors.passwordMismatch");
      await visitor.field(`${password}confirmPassword`).fill("long enough");
      await visitor.button(`${password}submit`).click();
      await expect(page.getByRole("alert")).toBeVisible();
      // Only the current password is entered again, so the form has to keep the other two fields
      // after a refusal.
      await visitor.field(`${password}currentPassword`).fill(anna.password);
      await visitor.button(`${password}submit`).click();
      await visitor.sees(`${password}success`);
      await expect(visitor.field(`${password}newPassword`)).toHaveValue("");

      const address = "anna.new@ulmera.test";
      const email = "ulmera.settings.security.changeEmail.";
      await visitor.field(`${email}newEmail`).fill(address);
      await visitor.button(`${email}sendCode`).click();
      // The code below is typed at the keyboard and lands wherever the focus is, so the page must
      // have moved it here by itself.
      await expect(visitor.field(`${email}verificationCode`)).toBeFocused();
      await page.keyboard.type(service.identity.mailbox(address)[0]?.code ?? "");
      await page.keyboard.press("Enter");
      await visitor.sees(`${email}success`);

      // A new context has nothing stored, so getting into the app rests on the new address and
      // password alone.
      const elsewhere = await newVisitor(browser);
      await elsewhere.page.goto(service.url);
      await elsewhere.signIn({ email: address, password: "long enough" });
      await elsewhere.page.waitForURL(/#\/app/);
    });

    test("a device is trusted after a mailed code, and then signs in without a check", async () => {
      const { page } = visitor;
      await visitor.openSettings();
      await visitor.button("ulmera.settings.security.devices.trust").click();
      const code = visitor.field("ulmera.security.code.label");
      await code.fill("000000");
      await page.keyboard.press("Enter");
      await expect(page.getByRole("alert")).toBeVisible();
      // A refused code is cleared away, so the next one doesn't start behind it.
      await expect(code).toHaveValue("");
      await expectAccessible(page);
      await visitor.enterCode(anna.email);
      await visitor.button("ulmera.security.actions.trustDevice").click();
      await visitor.sees("ulmera.security.completed.deviceTrusted");
      await visitor.button("ulmera.security.continue").click();
      await page.waitForURL(/#\/app/);
      await expect(page.getByRole("dialog")).toBeHidden();

      service.identity.configure({ protection: true });
      // Only the session is removed and the rest of the storage stays, so the browser is still the
      // trusted device. The reload makes the page forget what it held in memory.
      await page.evaluate(() => localStorage.removeItem("iam.session"));
      await page.reload();
      await visitor.signIn(anna);
      // Reaching the app with no code entered in between is the proof that the trust counts, as
      // protection is on by now.
      await page.waitForURL(/#\/app/);
    });

    test("a mailed link leads to what happened, signed out or in the midst of the app", async ({
      browser,
    }) => {
      // This second sign-in is what the mailed link is about, and its page stays open to show when
      // the session ends.
      const thief = await signedIn(browser);
      const link = service.identity.mailbox(anna.email)[0]?.link ?? "";
      const { page } = visitor;
      // As somebody does who pastes it into the tab that is open.
      await page.evaluate((address) => location.assign(address), link);
      await visitor.enterCode(anna.email);
      await visitor.sees("ulmera.security.steps.review");
      // The link's parameter has to leave the address, so that it isn't kept in the address bar or
      // copied along from there.
      expect(page.url()).not.toContain("iam_security");
      await expectAccessible(page);
      await visitor.button("ulmera.security.review.notMe").click();
      // The other session ends with this answer alone, before a new password has been set.
      await thief.sees("ulmera.auth.sessionRevoked");
      await visitor.field("ulmera.security.restore.newPassword").fill("nobody knows it");
      await page.keyboard.press("Enter");
      // The field disappears once the password is accepted. Completing sooner could overtake that
      // step.
      await expect(visitor.field("ulmera.security.restore.newPassword")).toBeHidden();
      await visitor.button("ulmera.security.restore.complete").click();
      await visitor.button("ulmera.security.continue").click();
      await page.waitForURL(/#\/app/);

      // The link was good for one page.
      await thief.page.goto(link);
      await expect(thief.page.getByRole("alert")).toBeVisible();

      // Signs in with the restored password, which proves that it works and brings another mail
      // for the next part.
      await signedIn(browser, "nobody knows it");
      const stranger = await newVisitor(browser);
      await stranger.page.goto(service.identity.mailbox(anna.email)[0]?.link ?? "");
      await stranger.enterCode(anna.email);
      await stranger.button("ulmera.security.review.me").click();
      await stranger.sees("ulmera.security.completed.activityConfirmed");
      await stranger.button("ulmera.security.continue").click();
      // Confirming an activity from a browser that isn't signed in ends at the login form: the
      // link and code don't amount to a session.
      await expect(stranger.button("ulmera.auth.login.submit")).toBeVisible();
    });

    test("a passkey made while restoring access proves its owner from then on", async ({
      browser,
    }) => {
      // Needed only for the mail that it causes, so the visitor it returns isn't kept.
      await signedIn(browser);
      const { page } = visitor;
      const devtools = await page.context().newCDPSession(page);
      await devtools.send("WebAuthn.enable");
      // Puts a simulated authenticator in place of a device prompt. It can store passkeys and
      // counts its user as verified, so creating and using one goes through unattended. The
      // DevTools protocol behind it exists in Chromium only.
      await devtools.send("WebAuthn.addVirtualAuthenticator", {
        options: {
          protocol: "ctap2",
          transport: "internal",
          hasResidentKey: true,
          hasUserVerification: true,
          isUserVerified: true,
        },
      });
      // Passkeys belong to a name, which a number isn't.
      const link = service.identity.mailbox(anna.email)[0]?.link ?? "";
      // Storage belongs to an origin, so under this name the page knows nothing of the session
      // from the number. Everything below has to stay on localhost, where the passkey is valid.
      await page.goto(link.replace("127.0.0.1", "localhost"));
      await visitor.enterCode(anna.email);
      await visitor.button("ulmera.security.review.notMe").click();
      await visitor.button("ulmera.security.restore.newPasskey").click();
      await expect(visitor.button("ulmera.security.restore.newPasskey")).toBeHidden();
      await visitor.button("ulmera.security.restore.complete").click();
      await visitor.button("ulmera.security.continue").click();

      service.identity.configure({ protection: true });
      // No new password was chosen during the restoring, so the first one still holds.
      await visitor.signIn(anna);
      await visitor.enterCode(anna.email);
      // No code is typed for this second factor; the passkey in the simulated authenticator
      // answers.
      await visitor.button("ulmera.security.mfa.submit").click();
      await visitor.sees("ulmera.security.completed.signInApproved");
      await visitor.button("ulmera.security.toLogin").click();
      // The approval doesn't sign in by itself. The same credentials are entered once more and now
      // lead straight to the app.
      await visitor.signIn(anna);
      await page.waitForURL(/#\/app/);
    });

    test("a deletion is allowed by an authenticator, announced and withdrawn by the password", async () => {
      const { page } = visitor;
      // The authenticator is added at the service, without the page's own setup, and its secret is
      // kept for computing a code below.
      const { secret } = service.identity.addAuthenticator(anna);
      await visitor.openSettings();
      await visitor.button("ulmera.settings.security.deleteAccount.open").click();
      // A locator is looked up anew at each use, so this one also finds the dialog that withdraws
      // the deletion further down.
      const dialog = page.getByRole("dialog").last();
      await visitor.sees("ulmera.accountDeletion.dialog.willTitle");
      await expectAccessible(page, '[data-slot="dialog-form"]');
      await dialog
        .getByRole("button", { name: visitor.text("ulmera.accountDeletion.dialog.confirm") })
        .click();
      // Two proofs are asked for in turn: first the code from the mail, then the one from the
      // authenticator.
      await visitor.enterCode(anna.email);
      // The code depends on the time, so its period is taken from the service's clock, not from
      // that of the machine.
      await visitor
        .field("ulmera.security.mfa.code")
        .fill(authenticatorCode(secret, periodOf(service.clock.now())));
      await page.keyboard.press("Enter");
      await visitor.button("ulmera.security.actions.authorizeDeletion").click();
      await expect(visitor.button("ulmera.security.completed.finishCancel")).toBeHidden();
      await visitor.button("ulmera.security.completed.finishDeletion").click();
      await visitor.sees("ulmera.security.completed.deletionScheduled");
      await visitor.button("ulmera.security.toSettings").click();
      await expect(page.getByRole("dialog")).toBeVisible();
      await page.goto(`${service.url}#/chats`);
      await visitor.button("ulmera.accountDeletion.banner.manage").click();
      // Language serves as the sign of the phone here, where the list of settings comes first and
      // the section has to be opened from it.
      if (language === "ru") await visitor.button("ulmera.settings.nav.security").click();
      await visitor.button("ulmera.settings.security.deleteAccount.openCancel").click();
      // Withdrawing takes the password alone, with neither of the codes that the deletion needed.
      await dialog
        .getByLabel(visitor.text("ulmera.accountDeletion.dialog.password"))
        .fill(anna.password);
      await page.keyboard.press("Enter");
      await visitor.sees("ulmera.settings.security.deleteAccount.cancelled");
    });
  });
}
