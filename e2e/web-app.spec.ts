/*
 * Tests how the built web app lives with its service worker: opening offline, taking over a newer
 * version, and notifying. Each test gets its own copy of the built pages and a service that serves
 * it, so it can change or delete files as a deployment would. A newer version is made by appending
 * to `sw.js`. A mark on `window` tells whether a page has reloaded since, and a faked visibility
 * gives it the occasion to do so.
 */
import {
  appendFileSync,
  closeSync,
  cpSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  truncateSync,
} from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, type Page } from "@playwright/test";
import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import { startTestService, type TestService } from "../service/testing";
import { chatButton, openSignedIn, signIn } from "./testing/app-page";
import { createGroup, send } from "./testing/hikes";
import { test } from "./testing/test";

test.use({ serviceWorkers: "allow", locale: "en" });

/**
 * Resolved from this file, so the working directory doesn't matter.
 */
const dist = (folder: string) => fileURLToPath(new URL(`../dist/${folder}`, import.meta.url));
/** Tests that run at the same time change a page of their own. */
const copy = `page-that-changes-${process.pid}`;

let service: TestService;
// The copy has to be there before the service starts to serve it, and goes only after the service
// has stopped.
test.beforeEach(async () => {
  cpSync(dist("page"), dist(copy), { recursive: true });
  service = await startTestService({ pages: copy });
});
test.afterEach(async () => {
  await service.stop();
  rmSync(dist(copy), { recursive: true });
});

/**
 * `ready` resolves once a worker is active. Before that, the page couldn't open offline, and there
 * would be nothing for a newer worker to replace.
 */
const whenKept = (page: Page) =>
  page.evaluate(async () => {
    await navigator.serviceWorker.ready;
  });

/** The browser shows another tab, or this one again. */
const turnAway = (page: Page, visibility: DocumentVisibilityState) =>
  page.evaluate((state) => {
    // The own property hides the getter that documents inherit. It must be configurable, or the
    // second call on the same page would throw.
    Object.defineProperty(document, "visibilityState", { value: state, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  }, visibility);

/**
 * A reload brings a fresh `window` without the mark, so the mark lasts exactly as long as the page
 * does.
 */
const markOld = (page: Page) =>
  page.evaluate(() => void Object.assign(window, { isOldPage: true }));
/**
 * While a page navigates, the evaluation can fail. That counts as still old, so a poll simply asks
 * again until the new page answers.
 */
const isOld = (page: Page) => page.evaluate(() => "isOldPage" in window).catch(() => true);

/** A newer version is there, and the page's browser has found it. */
async function bringNewer(page: Page): Promise<void> {
  // A browser compares the worker's script byte by byte, so even a comment makes it a new version.
  appendFileSync(`${dist(copy)}/sw.js`, "// newer");
  // The browser looks by itself after each page that it opens. Who asks meanwhile gets the answer of
  // that look, which may have begun before there was anything newer.
  const findNewer = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      await registration.update();
      // A waiting worker is installed but doesn't control pages yet, which is the state the tests
      // start from.
      return registration.waiting !== null;
    });
  await expect.poll(findNewer).toBe(true);
}

// With the service killed, the reload can only be answered from what the worker has kept. After
// the restart two tabs share one worker, and each must stay as it is until it is hidden itself.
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
  for (const tab of [page, other]) await markOld(tab);
  // One tab is enough here, since both belong to the same registration.
  await bringNewer(page);
  expect(await isOld(page)).toBe(true);
  // The second one finds the newer worker at work already.
  for (const tab of [page, other]) {
    await turnAway(tab, "hidden");
    await expect.poll(() => isOld(tab)).toBe(false);
    await expect(tab.getByText("Anna Lind")).toBeVisible();
  }
});

// Goes through things that a reload would lose: a photo being cropped, then attached, a voice
// message being recorded, then ready, a half-filled poll, and a running upload. At each one the
// page is hidden and must not reload. Only when the last is done may the newer version come.
test("a new version waits for what would go with the page, and comes when that is done", async ({
  page,
}, testInfo) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  const boris = await service.createUser({ name: "Boris", handle: "boris_k" });
  const { timelineId } = await createGroup(service, [boris, anna], "Hikes", "our_hikes");
  await openSignedIn(page, service, anna);
  await whenKept(page);
  // While it has no page a newer worker needs no permission.
  await page.reload();
  await chatButton(page, "Hikes").click();
  await markOld(page);
  await bringNewer(page);

  const button = (name: string) => page.getByRole("button", { name, exact: true });
  /** Somebody looks at another tab for a while, and the newer version doesn't take its chance. */
  const lookAway = async () => {
    await turnAway(page, "hidden");
    // A page that is about to reload does so by then.
    await page.waitForTimeout(1500);
    // Checked while the page is still hidden, since that is when it would reload.
    expect(await isOld(page)).toBe(true);
    await turnAway(page, "visible");
  };
  const choose = async (file: string) => {
    // The wait starts before the clicks, or the event could pass unnoticed. It is awaited only
    // after them, because they bring it about.
    const chooser = page.waitForEvent("filechooser");
    await button("Attach").click();
    await page.getByRole("menuitem", { name: "File" }).click();
    await (await chooser).setFiles(file);
  };

  const photo = dist("page/pwa-192x192.png");
  await choose(photo);
  await expect(page.getByRole("dialog", { name: "Crop" })).toBeVisible();
  await lookAway();
  await button("Done").click();
  await lookAway();
  // Whoever reloads by hand is asked.
  const question = page.waitForEvent("dialog");
  // The timer lets the evaluation return first. A direct reload would open the question while the
  // test still waits for this call, and nobody would dismiss it.
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await (await question).dismiss();
  expect(await isOld(page)).toBe(true);
  await button("Send").click();

  await button("Record a voice message").press("Enter");
  await lookAway();
  await page.keyboard.press("Escape");
  // The recording has ended but isn't sent, so it is still something to lose.
  await expect(button("Play")).toBeVisible();
  await lookAway();
  await button("Send").click();

  await button("Attach").click();
  await page.getByRole("menuitem", { name: "Poll" }).click();
  const fields = page.getByRole("dialog").getByRole("textbox");
  for (const [index, text] of ["When?", "at six", "at seven"].entries()) {
    await fields.nth(index).fill(text);
    // At index 1 the question and the first answer are filled in and the second answer is empty,
    // so the poll is half done.
    if (index === 1) await lookAway();
  }
  await button("Create").click();

  const film = testInfo.outputPath("film.bin");
  closeSync(openSync(film, "w"));
  // Stretches the empty file to 50,000,000 bytes without writing them from here.
  truncateSync(film, 50_000_000);
  await choose(film);
  // Held back before sending, so the upload can't finish while the page is hidden in `lookAway`.
  const letGo = service.hold(MediaService.method.completeUpload);
  await page.getByTestId("composer-input").fill("from the lake");
  await button("Send").click();
  await lookAway();
  // This time the page stays hidden. Letting the upload complete is then the only thing that
  // changes, and the reload must follow from it.
  await turnAway(page, "hidden");
  letGo();
  await expect.poll(() => isOld(page)).toBe(false);

  // Read as Boris, so it shows what reached the service and not just what Anna's page believes it
  // sent.
  const { messages, bundle, polls } = await service
    .as(boris)
    .timeline.getHistory({ timelineId, direction: 1 });
  // Sorted, because the order of files in the bundle isn't what counts here.
  expect(bundle?.files.map(({ mime }) => mime).sort()).toEqual([
    "application/octet-stream",
    "audio/webm",
    "image/png",
  ]);
  expect(polls).toMatchObject([{ question: { text: "When?" } }]);
  expect(messages.at(-1)?.text?.text).toBe("from the lake");
});

// Here the page isn't hidden first: a press on Settings needs a file that is gone, and the reload
// has to come from that.
test("a page whose files were replaced comes back as the new version at once", async ({ page }) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(page.getByText("Anna Lind")).toBeVisible();
  // Also one that was opened before there was a worker.
  await whenKept(page);

  const assets = `${dist(copy)}/assets`;
  // The build puts a changing part into the name, so the file is found by its beginning.
  const dialog = readdirSync(assets).find((name) => /^AppSettingsDialog-.*js$/.test(name));
  renameSync(`${assets}/${dialog}`, `${dist(copy)}/away`);
  // The addition makes the worker a newer one and also lets it answer for `version`, so the page
  // can tell which worker serves it.
  const tellsVersion = `addEventListener("fetch", (event) => {
    if (event.request.url.endsWith("/version")) event.respondWith(new Response("newer"));
  });`;
  appendFileSync(`${dist(copy)}/sw.js`, tellsVersion);
  // Both start together, so a load that follows the click quickly isn't missed.
  await Promise.all([
    page.waitForEvent("load"),
    page.getByRole("button", { name: "Settings" }).click(),
  ]);
  expect(await page.evaluate(async () => (await fetch("version")).text())).toBe("newer");
});

// Runs the same test twice, without and with the browser's wish to save data. Without it, the
// settings dialog must have been loaded ahead too; with it, only the `delivery` file is waited
// for.
for (const savesData of [false, true]) {
  const title = savesData ? "also where nothing is loaded ahead" : "and takes no letter";
  test(`the first notice after an update is seen while somebody types, ${title}`, async ({
    page,
  }) => {
    const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
    const boris = await service.createUser({ name: "Boris", handle: "boris_k" });
    const { timelineId } = await createGroup(service, [boris, anna], "Hikes", "our_hikes");
    // Anna's own message, so that Boris can reply to it later and the notice speaks of a reply.
    const replyToMsgId = await send(service, anna, timelineId, { text: { text: "To the lake?" } });
    // A second group to type in, so that the reply arrives in a chat that isn't open.
    await createGroup(service, [boris, anna], "Studio", "our_studio");
    await page.addInitScript((saveData) => {
      Object.defineProperty(navigator, "connection", { value: { saveData } });
    }, savesData);
    await openSignedIn(page, service, anna);
    await chatButton(page, "Studio").click();
    const input = page.getByTestId("composer-input");
    await input.click();
    const hasLoaded = (part: string) =>
      page.evaluate(
        (name) => performance.getEntriesByType("resource").some((file) => file.name.includes(name)),
        `/assets/${part}-`,
      );
    // The files are deleted below, so what the notice needs must have arrived by now.
    await expect.poll(() => hasLoaded("delivery")).toBe(true);
    if (!savesData) await expect.poll(() => hasLoaded("AppSettingsDialog")).toBe(true);
    await markOld(page);
    // From here on, anything the page hasn't loaded yet can't be fetched from the service.
    rmSync(`${dist(copy)}/assets`, { recursive: true });

    const words = "the lamp is mended and stands in the hall";
    // The first 12 characters are "the lamp is ", which leaves 29 for after the reply. At 50 ms
    // each they take about 1.5 seconds, so the notice can appear amid the typing.
    const [first, second] = [words.slice(0, 12), words.slice(12)];
    await input.pressSequentially(first);
    await send(service, boris, timelineId, { text: { text: "Yes" }, replyToMsgId });
    await input.pressSequentially(second, { delay: 50 });
    const notice = page.locator("[data-sonner-toast]").filter({ hasText: "Boris replied" });
    await expect(notice).toBeVisible();
    // The whole sentence must stand in the field: a letter that went to the notice instead would
    // be lacking.
    await expect(input).toHaveText(words);
    expect(await isOld(page)).toBe(true);
    await notice.getByRole("button", { name: /replied|Read/ }).click();
    await expect(page.getByRole("heading", { name: "Hikes" })).toBeVisible();
  });
}

// Takes away the page's own way to notify, so the notice must come through the worker's
// registration. A made-up press then has to open the chat and clear the notice.
test("where pages can't notify, the worker does, and a press leads to the message", {
  tag: "@window",
}, async ({ context, page }) => {
  const anna = await service.createUser({ name: "Anna Lind", handle: "anna_lind" });
  const boris = await service.createUser({ name: "Boris", handle: "boris_k" });
  const { timelineId } = await createGroup(service, [boris, anna], "Hikes", "our_hikes");
  await context.grantPermissions(["notifications"]);
  await page.addInitScript(() => {
    // As on Android, with the app in the background.
    const forbidden = () => {
      throw new TypeError("Illegal constructor");
    };
    // Only `new Notification` fails. Reading through the proxy still works, so the page sees the
    // granted permission.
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
      // Lists what the worker's registration shows, so a notification from elsewhere wouldn't
      // count.
      const notifications = await (await navigator.serviceWorker.ready).getNotifications();
      return notifications.map(({ title, body }) => [title, body]);
    });
  await expect.poll(shown).toEqual([["Hikes", "Boris: To the lake?"]]);
  const [worker] = context.serviceWorkers();
  await worker?.evaluate(async () => {
    const scope = globalThis as unknown as { registration: ServiceWorkerRegistration };
    const [notification] = await scope.registration.getNotifications();
    const press = new Event("notificationclick");
    // A plain event has neither field, so both are added. The empty `waitUntil` only has to be
    // callable: the test polls for the outcome itself.
    dispatchEvent(Object.assign(press, { notification, waitUntil: () => {} }));
  });
  await expect(page.getByRole("heading", { name: "Hikes" })).toBeVisible();
  await expect.poll(shown).toEqual([]);
});
