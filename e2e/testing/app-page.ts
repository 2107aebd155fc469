import { type Browser, type BrowserContextOptions, expect, type Page } from "@playwright/test";
import type { TestService, TestUser } from "../../service/testing";

/* The product itself, as somebody uses it in a browser of their own. */

export const desktop = { viewport: { width: 1280, height: 800 } };
export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

/** Signs a person in and opens one of their chats. */
export async function openChatAs(
  browser: Browser,
  service: TestService,
  { email, password }: TestUser,
  title: string,
  options: BrowserContextOptions = desktop,
): Promise<Page> {
  const context = await browser.newContext({ locale: "en-GB", ...options });
  const page = await context.newPage();
  await page.goto(service.url);
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
  // The first page may lead there too.
  const chats = page.getByRole("region", { name: "Ulmera", exact: true });
  // A phone may begin with the first page, which lies over the list.
  const chat = chats
    .getByRole("button", { name: new RegExp(`^${title}`) })
    .and(page.locator(":not([inert] *)"));
  const back = page.locator("main:not([inert])").getByRole("button", { name: "Back" });
  await expect(chat.or(back).first()).toBeVisible();
  if (await back.isVisible()) await back.click();
  await chat.click();
  await expect(page.locator("[data-message-list]")).toBeVisible();
  return page;
}

export const messageOf = (page: Page, msgId: bigint) =>
  page.locator(`[data-middle-message-id="${msgId}"]`);
