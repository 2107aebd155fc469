/*
 * Sends, shows, keeps and saves files on a development page and checks that each is fetched and
 * sent no more often than needed. A test acts on the page as a person would, then compares three
 * things: what the page shows, what the browser has stored, and what the service was asked for.
 * Uploads and downloads are slowed down while a tab is closed or a save is canceled, so that this
 * happens midway, and then let go at full speed. The list of fetched addresses is shared by all
 * helpers and emptied between steps.
 */
import { readFile } from "node:fs/promises";
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { countRecords } from "./testing/client-page";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
/** Addresses of files that any of the pages fetched. */
let fetched: string[];

test.beforeEach(async ({ context }) => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { id } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: id });
  fetched = [];
  // Hears the tabs of the test's own context only; pages in a context made by hand aren't counted.
  // It pushes to whichever list the variable holds at that moment, so a test may start over with a
  // new one.
  context.on("request", (request) => {
    if (request.url().includes("/__media/file/")) fetched.push(request.url());
  });
});
test.afterEach(() => service.stop());

async function openPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(new URL("dev/files.html", service.url).href);
  return page;
}

async function signIn(page: Page, { email, password }: TestUser) {
  // Whoever is still signed in has to be signed out before. Waiting for the heading lets a
  // sign-out that is under way come to its end.
  await expect(page.getByRole("heading")).toHaveText("Signed out");
  await page.evaluate((person) => filesPage.iamClient.flow.start({ kind: "signin", ...person }), {
    email,
    password,
  });
  await expect(page.getByRole("heading")).toHaveText(`Files of ${email}`);
}

/**
 * Returns without looking at the heading; signIn waits for that, or the test does.
 */
const signOut = (page: Page) => page.evaluate(() => filesPage.iamClient.auth.signOut());

const send = (page: Page, ...files: { name: string; mimeType: string; buffer: Buffer }[]) =>
  page.getByLabel("Send to Hikes").setInputFiles(files);

/** No two pictures are alike. */
const picture = (name: string, size = 1000) => ({
  name,
  mimeType: "image/png",
  buffer: Buffer.concat([pixel, Buffer.alloc(size, name)]),
});
/**
 * Stands below picture, which reads it only when called. Its width of one is what expectPictures
 * looks for.
 */
const pixel = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

async function expectPictures(page: Page, ...names: string[]): Promise<void> {
  await expect(page.getByRole("img")).toHaveCount(names.length);
  for (const name of names) {
    // An image that failed to load has a natural width of 0, so this tells a picture that is shown
    // from an empty frame with the right name.
    await expect(page.getByRole("img", { name })).toHaveJSProperty("naturalWidth", 1);
  }
}

/** Pictures are shown before they are on the disk. */
const expectKept = (page: Page, count: number) =>
  expect
    .poll(() =>
      page.evaluate(async () => {
        // Adds up the entries of every cache of the origin, whatever the caches are called.
        const opened = (await caches.keys()).map((name) => caches.open(name));
        const entries = await Promise.all(opened.map(async (cache) => (await cache).keys()));
        return entries.flat().length;
      }),
    )
    .toBe(count);

test("a picture is fetched once, and leaves with its user", async ({ context }) => {
  const names = ["hut.png", "peak.png"];
  const page = await openPage(context);
  await signIn(page, anna);
  await send(page, ...names.map((name) => picture(name)));
  await expectPictures(page, ...names);
  // Has to come before the reload: a picture that isn't on the disk yet would be fetched, and the
  // check for no requests would fail.
  await expectKept(page, 2);
  const second = await openPage(context);
  await page.reload();
  for (const tab of [page, second]) await expectPictures(tab, ...names);
  // She has them already: she sent them.
  expect(fetched).toEqual([]);

  // Remembered now, since no picture is on the page after the sign-out, when this address must
  // have stopped working.
  const address = await page.getByRole("img").first().getAttribute("src");
  service.refuseSockets(true);
  service.dropSockets();
  await send(second, picture("never-sent.png"));
  // The picture waits in the outbox because no socket is let in. Signing out has to remove it too,
  // not just what was sent.
  await expect.poll(() => countRecords(page, "outboxBlobs")).toBe(1);
  await signOut(page);
  for (const tab of [page, second]) {
    await expect(tab.getByRole("heading")).toHaveText("Signed out");
  }
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([]);
  await expect.poll(() => countRecords(page)).toBe(0);
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(".png");
  // Runs inside the page, so it may use nothing from outside itself. fetch rejects only when there
  // is no answer at all; an error status would still count as there.
  const isGone = (url: string | null) =>
    fetch(String(url)).then(
      () => false,
      () => true,
    );
  expect(await page.evaluate(isGone, address)).toBe(true);
  service.refuseSockets(false);

  await signIn(page, boris);
  // Signing in on one tab signs in the other as well. Boris has nothing on the disk, so two
  // pictures in two tabs make at most four requests.
  for (const tab of [page, second]) await expectPictures(tab, ...names);
  await expectKept(page, 2);
  // Both tabs may have asked at the same moment.
  expect(fetched.length).toBeLessThanOrEqual(4);
  fetched = [];
  for (const tab of [page, second]) {
    await tab.reload();
    await expectPictures(tab, ...names);
  }
  expect(fetched).toEqual([]);
  // With one tab left, the number of requests below is exact: two pictures, two fetches.
  await second.close();

  // Boris comes first because he was the last one here: even the same person finds nothing left
  // after signing out.
  for (const user of [boris, anna]) {
    await signOut(page);
    await signIn(page, user);
    await expectPictures(page, ...names);
    expect(fetched).toHaveLength(2);
    fetched = [];
  }
  // Two pictures, two messages. A third would mean that the one waiting in the outbox went out
  // after the sign-out.
  expect(service.calls(TimelineService.method.sendMessage)).toHaveLength(2);
});

test("a photo arrives, whichever tab is closed while it goes up", async ({ context, browser }) => {
  const his = await openPage(await browser.newContext());
  await signIn(his, boris);
  const first = await openPage(context);
  await signIn(first, anna);
  const second = await openPage(context);
  const uploadIn = (page: Page) => page.getByLabel("Transfers").getByText("upload hut.png");

  service.media({ slow: 300 });
  await send(second, picture("hut.png", 2 * 1024 * 1024));
  // A number that doesn't start with 0 means that bytes have already gone up, so the tab is closed
  // in the middle of the upload.
  await expect(uploadIn(first)).toHaveText(/active, [1-9]/);
  await second.close();
  // Opened before the first is closed, so there is a tab at every moment that can carry on.
  const third = await openPage(context);
  await first.close();
  service.media({ slow: 0 });
  for (const page of [his, third]) await expectPictures(page, "hut.png");
  await expect(uploadIn(third)).toHaveText(/done/);
  // Handing the upload from tab to tab must not send the message twice.
  expect(service.calls(TimelineService.method.sendMessage)).toHaveLength(1);
});

test("a film too large for the disk arrives, though the tab that sends it for another is closed", async ({
  context,
}) => {
  const first = await openPage(context);
  await signIn(first, anna);
  const second = await openPage(context);
  const upload = (page: Page) => page.getByLabel("Transfers").getByText("upload hike.mp4");
  service.media({ slow: 300 });
  const buffer = Buffer.alloc(33 * 1024 * 1024);
  await send(second, { name: "hike.mp4", mimeType: "application/octet-stream", buffer });
  await expect(upload(first)).toHaveText(/active, [1-9]/);
  // Unlike in the test before, the tab where the file was chosen stays open and the other one
  // goes. The upload has to be finished from there.
  await first.close();
  service.media({ slow: 0 });
  await expect(upload(second)).toHaveText(/done/);
  expect(service.calls(TimelineService.method.sendMessage)).toHaveLength(1);
});

test("a file is saved where the user chose, or by the browser", async ({ context }) => {
  const page = await openPage(context);
  await signIn(page, anna);
  const content = Buffer.alloc(1024 * 1024, "content ");
  await send(page, { name: "report.txt", mimeType: "text/plain", buffer: content });
  const row = page.getByRole("listitem").filter({ has: page.getByRole("button") });
  await expect(row).toBeVisible();
  const transfer = page.getByLabel("Transfers").getByText("save report.txt");
  const size = content.length;

  // Files of the page's own stand in for those that only a person can choose.
  await page.evaluate(() => {
    globalThis.showSaveFilePicker = async ({ suggestedName }) =>
      (await navigator.storage.getDirectory()).getFileHandle(suggestedName, { create: true });
  });
  const savedSize = () =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory();
      return (await (await folder.getFileHandle("report.txt")).getFile()).size;
    });
  service.media({ slow: 500 });
  await row.getByRole("button", { name: "Save" }).click();
  await expect(transfer).toHaveText(/^save report.txt: active, [1-9]/);
  await row.getByRole("button", { name: "Cancel" }).click();
  await expect(transfer).toHaveText(/^save report.txt: canceled/);
  // The picker has created the file, but what is written to it takes effect only when the writing
  // is closed. A canceled save therefore leaves it empty.
  expect(await savedSize()).toBe(0);
  service.media({ slow: 0 });
  await row.getByRole("button", { name: "Save" }).click();
  await expect(transfer).toHaveText(`save report.txt: done, ${size} of ${size}`);
  expect(await savedSize()).toBe(size);

  // Without a picker the page has to fall back to an ordinary download.
  await page.evaluate(() => {
    globalThis.showSaveFilePicker = undefined;
  });
  // Listens before the click and is awaited after it; a download that began sooner would be
  // missed.
  const download = page.waitForEvent("download");
  await row.getByRole("button", { name: "Save" }).click();
  expect((await download).suggestedFilename()).toBe("report.txt");
  // Compares the bytes and not just the size; path waits until the download is complete.
  expect(content.equals(await readFile(await (await download).path()))).toBe(true);
});
