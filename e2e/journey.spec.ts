import { readdirSync, readFileSync } from "node:fs";
import { expect, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import type { TextKey } from "../src/i18n/keys";
import { test } from "./testing/test";

let service: TestService;
test.beforeEach(async () => {
  service = await startTestService();
});
test.afterEach(() => service.stop());

/** The texts on screen, by their keys. */
function readTexts(language: string): Record<string, string> {
  const folder = new URL(`../src/i18n/${language}/`, import.meta.url);
  const files = readdirSync(folder).map((name) => readFileSync(new URL(name, folder), "utf8"));
  return Object.assign({}, ...files.map((text) => JSON.parse(text)));
}

/** Somebody who has only the texts on screen and his mailbox. */
function visitorOf(page: Page, texts: Record<string, string>, email: string) {
  const name = (key: TextKey) => ({ name: texts[key] ?? key, exact: true });
  const visitor = {
    press: (key: TextKey) => page.getByRole("button", name(key)).click(),
    follow: (key: TextKey) => page.getByRole("link", name(key)).click(),
    fill: (key: TextKey, text: string) =>
      page
        .locator("input")
        .and(page.getByLabel(texts[key] ?? key))
        .first()
        .fill(text),
    async enterMailedCode() {
      const field = page.getByLabel(texts["ulmera.security.code.label"] ?? "");
      await expect(field).toBeVisible();
      await field.fill(service.identity.mailbox(email)[0]?.code ?? "");
      await visitor.press("ulmera.flow.verify.submit");
    },
    async choosePassword(password: string) {
      await visitor.fill("ulmera.flow.setPassword.newPlaceholder", password);
      await visitor.fill("ulmera.flow.setPassword.confirmPlaceholder", password);
      await visitor.press("common.actions.save");
    },
    /** In the app, under his name. */
    async isHome() {
      await expect(page.getByRole("dialog")).toBeHidden();
      await expect(page.getByText("Nora Lindt")).toBeVisible();
    },
  };
  return visitor;
}

for (const language of ["en", "ru"]) {
  test(`a newcomer gets in, leaves, forgets the password and is back (${language})`, async ({
    browser,
  }) => {
    test.slow();
    const email = "nora@ulmera.test";
    const context = await browser.newContext({ locale: language, reducedMotion: "reduce" });
    const page = await context.newPage();
    const visitor = visitorOf(page, readTexts(language), email);

    await page.goto(service.url);
    await visitor.follow("ulmera.auth.login.register");
    await visitor.fill("ulmera.auth.register.emailPlaceholder", email);
    await expect(page.getByRole("checkbox")).toHaveCount(3);
    for (const document of await page.getByRole("checkbox").all()) await document.check();
    await visitor.press("common.actions.next");
    await visitor.enterMailedCode();
    await visitor.choosePassword("soon forgotten");
    await visitor.fill("ulmera.app.onboarding.fields.displayName", "Nora Lindt");
    await visitor.fill("ulmera.app.onboarding.fields.username", "nora_lindt");
    await visitor.press("ulmera.app.onboarding.submit");
    await visitor.isHome();
    await page.reload();
    await visitor.isHome();

    await visitor.press("ulmera.settings.title");
    await visitor.press("ulmera.settings.nav.signOut");
    await page
      .getByRole("button", { name: readTexts(language)["ulmera.settings.logout.confirm"] })
      .nth(1)
      .click();
    // Who leaves by himself isn't told that his session was taken from him.
    await expect(page.getByRole("link")).toHaveCount(2);
    await expect(
      page.getByText(readTexts(language)["ulmera.auth.sessionRevoked"] ?? ""),
    ).toHaveCount(0);
    await visitor.follow("ulmera.auth.login.forgotPassword");
    await visitor.fill("ulmera.auth.forgot.emailPlaceholder", email);
    await visitor.press("ulmera.auth.forgot.submit");
    await visitor.enterMailedCode();
    await visitor.choosePassword("never forgotten");
    await visitor.isHome();
  });
}
