import { appendFileSync, cpSync, readdirSync, renameSync, rmSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import { chatButton, signIn } from "./testing/app-page";
import { createGroup, send } from "./testing/hikes";
import { test } from "./testing/test";

test.use({ serviceWorkers: "allow", locale: "en" });

const dist = (folder: string) => fileURLToPath(new URL(`../dist/${folder}`, import.meta.url));
/** Tests that run at the same time change a page of their own. */
const copy = `page-that-changes-${process.pid}`;

let service: TestService;
test.beforeEach(async () => {
  cpSync(dist("page"), dist(copy), { recursive: true });
  service = await startTestService({ pages: copy });
});
test.afterEach(async () => {
  await service.stop();
  rmSync(dist(copy), { recursive: true });
});

const whenKept = (page: Page) =>
  page.evaluate(async () => {
    await navigator.serviceWorker.ready;
  });

/** The browser shows another tab, or this one again. */
const turnAway = (page: Page, visibility: DocumentVisibilityState) =>
  page.evaluate((state) => {
    Object.defineProperty(document, "visibilityState", { value: state, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  }, visibility);

test("the page opens without a connection, and renews itself only while nobody looks", async ({
  context,
  page,
}) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(page.getByText("Anna Lind")).toBeVisible();
  await whenKept(page);

  await service.kill();
  await page.reload();
  await expect(page.getByText("Anna Lind")).toBeVisible();
  await service.start();

  const other = await context.newPage();
  await other.goto(service.url);
  await expect(other.getByText("Anna Lind")).toBeVisible();
  const isOld = (tab: Page) => tab.evaluate(() => "isOldPage" in window).catch(() => true);
  for (const tab of [page, other]) {
    await tab.evaluate(() => Object.assign(window, { isOldPage: true }));
  }
  appendFileSync(`${dist(copy)}/sw.js`, "// newer");
  // The browser looks by itself after each page that it opens. Who asks meanwhile gets the answer of
  // that look, which may have begun before there was anything newer.
  const findNewer = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      await registration.update();
      return registration.waiting !== null;
    });
  await expect.poll(findNewer).toBe(true);
  expect(await isOld(page)).toBe(true);
  // The second one finds the newer worker at work already.
  for (const tab of [page, other]) {
    await turnAway(tab, "hidden");
    await expect.poll(() => isOld(tab)).toBe(false);
    await expect(tab.getByText("Anna Lind")).toBeVisible();
  }
});

test("a page whose files were replaced comes back as the new version at once", async ({ page }) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(page.getByText("Anna Lind")).toBeVisible();
  await whenKept(page);
  // Only a page that was opened by the worker is kept up to date by it.
  await page.reload();

  const assets = `${dist(copy)}/assets`;
  const dialog = readdirSync(assets).find((name) => /^AppSettingsDialog-.*js$/.test(name));
  renameSync(`${assets}/${dialog}`, `${dist(copy)}/away`);
  const tellsVersion = `addEventListener("fetch", (event) => {
    if (event.request.url.endsWith("/version")) event.respondWith(new Response("newer"));
  });`;
  appendFileSync(`${dist(copy)}/sw.js`, tellsVersion);
  await Promise.all([
    page.waitForEvent("load"),
    page.getByRole("button", { name: "Settings" }).click(),
  ]);
  expect(await page.evaluate(async () => (await fetch("version")).text())).toBe("newer");
});

test("where pages can't notify, the worker does, and a press leads to the message", async ({
  context,
  page,
}) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  const boris = await service.createUser({ name: "Boris", handle: "boris_k" });
  const { timelineId } = await createGroup(service, [boris, anna], "Hikes", "our_hikes");
  await context.grantPermissions(["notifications"]);
  await page.addInitScript(() => {
    // As on Android, with the app in the background.
    const forbidden = () => {
      throw new TypeError("Illegal constructor");
    };
    window.Notification = new Proxy(Notification, { construct: forbidden });
    document.hasFocus = () => false;
  });
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(chatButton(page, "Hikes")).toBeVisible();
  await whenKept(page);

  await send(service, boris, timelineId, { text: { text: "To the lake?" } });
  const shown = () =>
    page.evaluate(async () => {
      const notifications = await (await navigator.serviceWorker.ready).getNotifications();
      return notifications.map(({ title, body }) => [title, body]);
    });
  await expect.poll(shown).toEqual([["Hikes", "Boris: To the lake?"]]);
  const [worker] = context.serviceWorkers();
  await worker?.evaluate(async () => {
    const scope = globalThis as unknown as { registration: ServiceWorkerRegistration };
    const [notification] = await scope.registration.getNotifications();
    const press = new Event("notificationclick");
    dispatchEvent(Object.assign(press, { notification, waitUntil: () => {} }));
  });
  await expect(page.getByRole("heading", { name: "Hikes" })).toBeVisible();
  await expect.poll(shown).toEqual([]);
});
