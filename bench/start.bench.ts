import { expect, type Page, test } from "@playwright/test";
import { countRecords } from "../e2e/testing/client-page";
import { startTestService, type TestUser } from "../service/testing";
import { fillAccount } from "./large-account";
import { rest } from "./page-work";
import { report } from "./report";

/* How soon the app rests after a reload, in a large account and without a line to the service. */

const CHATS = 5000;
const RUNS = 9;

declare global {
  /** When the page's last long task ended, in milliseconds since it was asked for. */
  var busyUntil: number;
}

function watchTasks(): void {
  globalThis.busyUntil = 0;
  new PerformanceObserver((list) => {
    const ends = list.getEntries().map(({ startTime, duration }) => startTime + duration);
    globalThis.busyUntil = Math.max(globalThis.busyUntil, ...ends);
  }).observe({ type: "longtask", buffered: true });
}

async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
}

test("reload of the app", async ({ browser }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: CHATS, messages: 5 });
  const context = await browser.newContext({ locale: "en-GB", reducedMotion: "reduce" });
  await context.addInitScript(watchTasks);
  const page = await context.newPage();
  await page.goto(service.url);
  await signIn(page, anna);
  const chat = page.getByText(/^Group \d+$/).first();
  await expect(chat).toBeVisible({ timeout: 60_000 });
  const session = await context.newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  await rest(session);
  service.refuseSockets(true);
  service.dropSockets();
  // After its first start with so many chats the page puts them together for the next ones.
  await page.reload();
  const records = () => countRecords(page, "users");
  await expect.poll(records, { timeout: 60_000 }).toBeLessThan(CHATS / 10);
  await rest(session);

  const [times, work]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    await page.reload();
    // Counted from the reload on. Nobody looks for anything meanwhile: that would cost the page more.
    work.push(await rest(session));
    await expect(chat).toBeVisible();
    times.push(await page.evaluate(() => busyUntil));
  }
  report("offline reload of 5,000 chats until the app rests", "ms", times);
  report("the main thread's work in it", "ms", work);
  await context.close();
  await service.stop();
});
