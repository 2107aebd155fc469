/*
 * Switches language and theme on the start page of a service started once for the file, and tells
 * a change in place from a reload by a mark left on window.
 */
import { expect, test } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";

let service: TestService;

test.beforeAll(async () => {
  service = await startTestService();
});
test.afterAll(() => service.stop());

test("language and theme change without a reload and are remembered", async ({ browser }) => {
  const page = await (await browser.newContext({ locale: "ru-RU" })).newPage();
  await page.goto(service.url);
  await expect(page.getByText("Тема", { exact: true })).toBeVisible();
  // A property of window is lost with its document, so finding it again below proves that no
  // reload came between.
  await page.evaluate(() => Object.assign(window, { sameDocument: true }));
  await page.getByRole("button", { name: "en", exact: true }).click();
  await page.getByRole("button", { name: "Papyrus" }).click();
  const root = page.locator("html");
  await expect(root).toHaveClass("theme-solarized-light");
  await expect(root).not.toHaveAttribute("data-dark");
  expect(await page.evaluate(() => "sameDocument" in window)).toBe(true);
  await page.reload();
  await expect(page.getByText("Theme", { exact: true })).toBeVisible();
  await expect(root).toHaveClass("theme-solarized-light");
});
