/*
 * Opens several tabs in one browser context, where they share their storage, and checks how they
 * settle on a single master while tabs close, hang, crash or reload. A tab's role is read from its
 * heading and its chats from the list, while tabsPage gives the tests a way into the cache behind
 * the page. Playwright gives each test a new context, so the storage begins empty.
 */
import { type BrowserContext, expect, type Page, test } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import { countRecords, readDatabases } from "./testing/client-page";

let service: TestService;
test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
});
test.afterEach(() => service.stop());

async function openTab(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(new URL("dev/tabs.html", service.url).href);
  // Returns once the tab has a role, so that tabs opened in turn get theirs in that order.
  await expect(page.getByRole("heading")).toHaveText(/master|slave/);
  return page;
}

const roleOf = (page: Page) => page.getByRole("heading").innerText();

const expectRole = (page: Page, role: "master" | "slave") =>
  expect(page.getByRole("heading")).toHaveText(role);

/** One of these tabs becomes master. */
const expectMaster = (...pages: readonly Page[]) =>
  expect.poll(() => Promise.all(pages.map(roleOf))).toContain("master");

/**
 * The titles must be the whole list in this order, not just a part of it.
 */
const expectChats = async (page: Page, ...titles: string[]) =>
  expect(page.getByRole("listitem")).toHaveText(titles);

async function addChat(page: Page, title: string): Promise<void> {
  await page.getByLabel("Title").fill(title);
  await page.getByRole("button", { name: "Add" }).click();
}

const storedChats = (page: Page) =>
  page.evaluate(
    async () => Object.keys(await tabsPage.cache.storage.table("chats").getAll()).length,
  );

test("one of the tabs works for all, and another one when it is closed, hangs or crashes", async ({
  context,
}) => {
  const first = await openTab(context);
  // The tabs open one after another, not side by side, so the first is master before the others
  // arrive.
  const [second, third] = [await openTab(context), await openTab(context)];
  expect(await Promise.all([first, second, third].map(roleOf))).toEqual([
    "master",
    "slave",
    "slave",
  ]);
  await addChat(third, "Attic");
  for (const page of [first, second, third]) await expectChats(page, "Attic");

  await first.close();
  await expectMaster(second);

  const debug = await context.newCDPSession(second);
  await debug.send("Debugger.enable");
  // A paused tab stays open but runs no script, just like one that hangs.
  await debug.send("Debugger.pause");
  await expectMaster(third);
  await addChat(third, "Garden");
  await debug.send("Debugger.resume");
  // The tab wakes up believing that it is still master. It has to give way to the third one and
  // catch up on the chat that was added meanwhile.
  await expectRole(second, "slave");
  await expectChats(second, "Attic", "Garden");

  const crash = await context.newCDPSession(third);
  // Not awaited, since a crashed page may never answer. The empty catch keeps a late refusal from
  // failing the test.
  void crash.send("Page.crash").catch(() => {});
  await expectMaster(second);
  await addChat(second, "Kitchen");
  await expectChats(second, "Attic", "Garden", "Kitchen");
});

test("a reload brings the world back, whoever was master, and no text lies open on the disk", async ({
  context,
}) => {
  const first = await openTab(context);
  const second = await openTab(context);
  await addChat(first, "Attic");
  await expectChats(second, "Attic");
  await first.close();
  await expectRole(second, "master");
  await addChat(second, "Garden");
  // A chat may show in the list before it is stored, so the reload waits until both are in the
  // storage.
  await expect.poll(() => storedChats(second)).toBe(2);
  await second.reload();
  await expectChats(second, "Attic", "Garden");
  // Shows that there are records to read at all; otherwise the next check would pass on empty
  // databases.
  expect(await countRecords(second)).toBeGreaterThan(2);
  expect(await readDatabases(second)).not.toContain("Garden");
});

test("signing out empties the cache while another tab has it open", async ({ context }) => {
  const [first, second] = [await openTab(context), await openTab(context)];
  await addChat(first, "Attic");
  await expect.poll(() => storedChats(first)).toBe(1);
  await first.evaluate(() => tabsPage.cache.wipe());
  // Checked once, without polling: when wipe is done, the other tab must find the cache empty
  // already.
  expect(await storedChats(second)).toBe(0);
  await second.reload();
  await expectRole(second, "slave");
});
