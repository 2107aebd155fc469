/*
 * Times two waits of a newcomer on a throttled connection: from the address to the form for
 * signing in, and from the end of signing in to the first group in the list. The account is filled
 * once in the service, while each run gets a fresh browser context.
 */
import { expect, test } from "@playwright/test";
import { signIn } from "../e2e/testing/app-page";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { report } from "./report";

/* How long somebody with 5,300 chats waits who comes for the first time, on a slow line. */

const CHATS = 5300;
const RUNS = 3;
/**
 * Latency is in milliseconds and throughput in bytes per second: 200,000 are 1.6 Mbit/s.
 */
const slow4G = {
  offline: false,
  latency: 150,
  downloadThroughput: 200_000,
  uploadThroughput: 94_000,
};

test("first sign-in on a slow line", async ({ browser }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: CHATS, messages: 5 });
  const [form, chats]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    // A new context has neither cache nor storage, so each run loads everything again.
    const context = await browser.newContext({ locale: "en-GB", reducedMotion: "reduce" });
    const page = await context.newPage();
    const session = await context.newCDPSession(page);
    await session.send("Network.enable");
    await session.send("Network.emulateNetworkConditions", slow4G);
    const openedAt = performance.now();
    // By default `goto` waits for the load event, which may come after the form is there.
    await page.goto(service.url, { waitUntil: "commit" });
    await page.getByLabel("Email", { exact: true }).waitFor();
    form.push(performance.now() - openedAt);
    await signIn(page, anna);
    // Read after `signIn`, so filling in the form isn't part of this time.
    const signedInAt = performance.now();
    await expect(page.getByText(/^Group \d+$/).first()).toBeVisible({ timeout: 100_000 });
    chats.push(performance.now() - signedInAt);
    await context.close();
  }
  report("the form for signing in, on slow 4G", "ms", form);
  report(`the first of ${CHATS} chats after it`, "ms", chats);
  await service.stop();
});
