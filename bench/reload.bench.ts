import { expect, type Page, test } from "@playwright/test";
import { countRecords, openPage, signIn } from "../e2e/testing/client-page";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { report } from "./report";

/*
 * How soon after a reload a page has what its user saw last, while there is no line to the service.
 */

const CHATS = 1000;
const MESSAGES = 20;
const RUNS = 15;

/** What the list of chats shows. */
const listTables = ["chats", "users", "lastMessages", "readStates"] as const;

/** Milliseconds since the page was asked for. */
type Times = Record<(typeof listTables)[number] | "windows" | "screen", number>;
declare global {
  var reloadTimes: Partial<Times>;
}

/** Runs before the page's own code, and notes when each table and the screen have all chats. */
function watchClient(chats: number): void {
  const times: Partial<Times> = {};
  globalThis.reloadTimes = times;
  let page: typeof clientPage;
  Object.defineProperty(globalThis, "clientPage", {
    get: () => page,
    set(value: typeof clientPage) {
      page = value;
      page.clientAtom.listen((client) => {
        for (const name of ["chats", "users", "lastMessages", "readStates", "windows"] as const) {
          const table = client?.stores[name];
          table?.listen(() => {
            if (table.size >= chats) times[name] ??= performance.now();
          });
        }
      });
    },
  });
  const look = () => {
    const rows = document.querySelectorAll("[aria-label=Chats] li").length;
    if (rows < chats) requestAnimationFrame(look);
    // They are in this frame, which is on screen when the next one begins.
    else requestAnimationFrame((now) => Object.assign(times, { screen: now }));
  };
  requestAnimationFrame(look);
}

/** Leaves the last messages of every chat in the cache. */
async function readEverything(page: Page): Promise<void> {
  await page.waitForFunction(() => reloadTimes.chats);
  await page.evaluate(async () => {
    const client = clientPage.clientAtom.get();
    const timelineIds = [...(client?.stores.lastMessages.keys() ?? [])];
    for (const timelineId of timelineIds) await client?.timeline.open(timelineId);
  });
  const windows = () => countRecords(page, "windows");
  await expect.poll(windows, { timeout: 60_000 }).toBeGreaterThanOrEqual(CHATS);
}

test("reload", async ({ context }) => {
  const service = await startTestService({ pages: "dev" });
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: CHATS, messages: MESSAGES });
  await context.addInitScript(watchClient, CHATS);
  const page = await openPage(context, service);
  await signIn(page, anna);
  await readEverything(page);
  service.refuseSockets(true);
  service.dropSockets();

  const results: Times[] = [];
  while (results.length < RUNS) {
    await page.reload();
    await page.waitForFunction(() => reloadTimes.screen && reloadTimes.windows);
    results.push((await page.evaluate(() => reloadTimes)) as Times);
  }
  const print = (name: string, timeOf: (times: Times) => number) =>
    report(name, "ms", results.map(timeOf));
  print("offline reload to 1,000 chats in the tables", ({ chats }) => chats);
  print("to all that their list shows", (times) =>
    Math.max(...listTables.map((name) => times[name])),
  );
  print("to the chats on screen", ({ screen }) => screen);
  print("to the 20,000 messages behind them", ({ windows }) => windows);
  await service.stop();
});
