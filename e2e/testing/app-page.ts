import { isDeepStrictEqual } from "node:util";
import {
  type Browser,
  type BrowserContextOptions,
  expect,
  type Locator,
  type Page,
} from "@playwright/test";
import type { TestService, TestUser } from "../../service/testing";
import { toSessionRecord } from "../../src/identity/session/session-record";

/* The product itself, as somebody uses it in a browser of their own. */

export const desktop = { viewport: { width: 1280, height: 800 } };
export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

/** From the form for signing in, in English. */
export async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
}

/** Opens the app in a new browser of somebody who signed in there before, which spares them the form. */
export async function openSignedIn(
  page: Page,
  service: TestService,
  user: TestUser,
  url = service.url,
) {
  const { session } = service.identity.createSession(user);
  const value = JSON.stringify(toSessionRecord(session, user.account));
  const { origin } = new URL(url);
  const localStorage = [{ name: "iam.session", value }];
  await page.context().setStorageState({ cookies: [], origins: [{ origin, localStorage }] });
  await page.goto(url);
}

/** A chat in the left column: the first page may name it too. */
export const chatButton = (page: Page, title: string) =>
  page
    .getByRole("region", { name: "Ulmera" })
    .getByRole("button", { name: new RegExp(`^${title}`) });

/** Waits for a chat that can be pressed: a phone may begin with the first page, which lies over it. */
export async function findChat(page: Page, title: string): Promise<void> {
  const free = chatButton(page, title).and(page.locator(":not([inert] *)"));
  const back = page.locator("main:not([inert])").getByRole("button", { name: "Back" });
  await expect(free.or(back).first()).toBeVisible();
  if (await back.isVisible()) await back.click();
}

/** Opens a chat in a browser of its own, in which somebody is signed in. */
export async function openChatAs(
  browser: Browser,
  service: TestService,
  user: TestUser,
  title: string,
  options: BrowserContextOptions = desktop,
): Promise<Page> {
  const context = await browser.newContext({ locale: "en-GB", ...options });
  const page = await context.newPage();
  await openSignedIn(page, service, user);
  await findChat(page, title);
  await chatButton(page, title).click();
  await expect(page.locator("[data-message-list]")).toBeVisible();
  return page;
}

export const messageOf = (page: Page, msgId: bigint) =>
  page.locator(`[data-middle-message-id="${msgId}"]`);

/** The way to a message ends gently: where it stands once it moves no more. */
export async function restingPlace(message: Locator) {
  let place: Awaited<ReturnType<Locator["boundingBox"]>> = null;
  const moves = async () => {
    const before = place;
    place = await message.boundingBox();
    return !isDeepStrictEqual(place, before);
  };
  await expect.poll(moves).toBe(false);
  return place;
}
