import { expect, type Page } from "@playwright/test";
import { playsUnasked, test } from "../e2e/testing/callers";
import { createGroup } from "../e2e/testing/hikes";
import { startTestService } from "../service/testing";
import { wait } from "./page-work";
import { report } from "./report";

/* What a call of eight costs the service, of one processor. All of them speak and show themselves. */

const PEOPLE = 8;
const RUNS = 5;
const RUN_MS = 4000;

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
  if (!owner || !member) return;
  const { chatId } = await createGroup(service, [owner, member], "Hikes", "our_hikes");
  for (const user of others) await service.as(user).chat.joinChat({ chatId });
  const callId = (await service.as(owner).sync.getChatState({ chatId })).call?.id;
  const pages: Page[] = [];
  for (const user of users) {
    const page = await (await openBrowser(playsUnasked)).newPage();
    await page.goto(new URL("dev/calls.html", service.url).href);
    const { livekitUrl, livekitToken } = await service.as(user).call.joinCall({ callId });
    await page.evaluate(([url, token]) => callPage.join(url, token), [
      livekitUrl,
      livekitToken,
    ] as const);
    pages.push(page);
  }
  const ids = users.map(({ id }) => id);
  for (const page of pages) {
    await expect.poll(() => picturesAt(page, ids), { timeout: 60_000 }).toBe(PEOPLE - 1);
  }

  const shares: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const before = process.cpuUsage();
    await wait(RUN_MS);
    const { user, system } = process.cpuUsage(before);
    shares.push(((user + system) / 1000 / RUN_MS) * 100);
  }
  report(`the service in a call of ${PEOPLE}`, "%", shares);
  await service.stop();
});
