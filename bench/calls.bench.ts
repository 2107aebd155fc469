/*
 * Holds two tests on real browser pages. The first puts eight users into one group call, waits
 * until camera pictures flow between them, and then samples the processor time of its own Node
 * process, so the test's own work there counts too. The second keeps one user in a call while
 * another joins and leaves again and again. It compares the click in one page with the growth of
 * received audio packets in the other, both read from `Date.now()`, since each page has its own
 * zero for `performance.now()`.
 */
import { expect, type Page } from "@playwright/test";
import { openChatAs } from "../e2e/testing/app-page";
import { joinOnBarePage, playsUnasked, test, watchPeers } from "../e2e/testing/callers";
import { createGroup, meetInHikes } from "../e2e/testing/hikes";
import { startTestService } from "../service/testing";
import { wait } from "./page-work";
import { report } from "./report";

/* What a call of eight costs the service, of one processor; and how soon one hears who joins. */

const PEOPLE = 8;
const RUNS = 5;
const RUN_MS = 4000;

/**
 * Counts whose camera frames have reached this page. The function runs in the page, so the ids are
 * handed over as an argument and `callPage` is a global there. The ids include the page's own
 * user, which is why the caller expects one fewer than `PEOPLE`.
 */
const picturesAt = (page: Page, ids: readonly string[]) =>
  page.evaluate(async (ids) => {
    const received = await Promise.all(ids.map((id) => callPage.received(id)));
    return received.filter(({ camera }) => (camera?.frames ?? 0) > 0).length;
  }, ids);

test("a call of eight", async ({ openBrowser }) => {
  const service = await startTestService({ pages: "dev" });
  const names = Array.from({ length: PEOPLE }, (_, index) => `Caller${index}`);
  const users = await Promise.all(names.map((name) => service.createUser({ name })));
  const [owner, member, ...others] = users;
  // Narrows the types for what follows; with eight users both are there.
  if (!owner || !member) return;
  const { chatId } = await createGroup(service, [owner, member], "Hikes", "our_hikes");
  for (const user of others) await service.as(user).chat.joinChat({ chatId });
  const callId = (await service.as(owner).sync.getChatState({ chatId })).call?.id;
  const pages: Page[] = [];
  // They join one after another, each in a browser of its own.
  for (const user of users) {
    const page = await joinOnBarePage(await openBrowser(playsUnasked), service, user, callId);
    pages.push(page);
  }
  const ids = users.map(({ id }) => id);
  // Sampling starts only when each page has frames from the seven others, so that setting up the
  // connections doesn't count.
  for (const page of pages) {
    await expect.poll(() => picturesAt(page, ids), { timeout: 60_000 }).toBe(PEOPLE - 1);
  }

  const shares: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const before = process.cpuUsage();
    await wait(RUN_MS);
    const { user, system } = process.cpuUsage(before);
    // `cpuUsage` counts in microseconds: 2,000,000 of them are 2000 ms, which in a run of 4000 ms
    // make 50 %. Several busy threads can bring it above 100.
    shares.push(((user + system) / 1000 / RUN_MS) * 100);
  }
  report(`the service in a call of ${PEOPLE}`, "%", shares);
  await service.stop();
});

/** Runs in the page of somebody who waits: when the first sound of one more person is there. */
async function nextSound(): Promise<number> {
  const heard = async () => {
    const reports = await Promise.all([...peers].map((peer) => peer.getStats()));
    const streams = reports.flatMap((report) => [...report.values()]);
    return streams.filter(
      ({ type, kind, packetsReceived }) =>
        type === "inbound-rtp" && kind === "audio" && packetsReceived > 0,
    );
  };
  const packets = async () =>
    (await heard()).reduce((sum, { packetsReceived }) => sum + packetsReceived, 0);
  // The sum so far is the baseline, and growth on whichever stream ends the wait. It has to be
  // read before the other one joins.
  const before = await packets();
  // Asks again 5 ms after each answer, so the result is late by up to that and the time `getStats`
  // takes.
  while ((await packets()) <= before) await new Promise((resolve) => setTimeout(resolve, 5));
  return Date.now();
}

test("joining", async ({ openBrowser }) => {
  const { service, anna, boris } = await meetInHikes();
  const open = async (user: typeof anna) => {
    const page = await openChatAs(await openBrowser(playsUnasked), service, user, "Hikes");
    await page.evaluate(watchPeers);
    return page;
  };
  const [waits, joins] = await Promise.all([open(anna), open(boris)]);
  const enter = (page: Page, name: string) =>
    page.getByRole("main").getByRole("button", { name, exact: true });
  await enter(waits, "Call").click();
  const times: number[] = [];
  // Seven rounds, and the times of all of them are reported.
  for (let run = 0; run < RUNS + 2; run++) {
    const button = enter(joins, "Join call");
    await button.waitFor();
    // Packets still coming from the round before would end `nextSound` at once, so there is a
    // pause before it takes its baseline.
    await wait(1500);
    // Not awaited here: the sound comes only after the click below, so waiting now would never
    // end.
    const sound = waits.evaluate(nextSound);
    // Reads the clock in the page right before the click, which leaves out the way from the test
    // to the browser.
    const pressedAt = await button.evaluate((element: HTMLElement) => {
      const at = Date.now();
      element.click();
      return at;
    });
    times.push((await sound) - pressedAt);
    // Leaving brings back the "Join call" button that the next round waits for.
    await joins
      .getByRole("region", { name: "Hikes" })
      .getByRole("button", { name: "Leave call" })
      .click();
  }
  report("from the button to the first sound at the others", "ms", times);
  await service.stop();
});
