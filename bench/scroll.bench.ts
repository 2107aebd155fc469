/*
 * Fills an account, waits until its page has settled, then scrolls the list down and up by turns
 * and reports the share of late frames in each run.
 */
import { expect, test } from "@playwright/test";
import { signIn } from "../e2e/testing/app-page";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { lateFrames } from "./page-work";
import { report } from "./report";

/*
 * Whether the list of chats keeps up with a wheel that is turned fast.
 */

const CHATS = 2000;
const RUNS = 5;

test("scrolling", async ({ page }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: CHATS, messages: 1 });
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.goto(service.url);
  await signIn(page, anna);
  const rows = page.locator("[data-left-peer-key]");
  await expect(rows.first()).toBeVisible({ timeout: 60_000 });
  // What a start does in the background is over.
  await page.waitForTimeout(5000);

  const results: number[] = [];
  while (results.length < RUNS) {
    // Not awaited yet, so that frames are counted while the gesture below runs.
    const lateShare = lateFrames(page, 3000);
    const session = await page.context().newCDPSession(page);
    // 18,000 pixels at 6000 a second take 3 seconds, which matches the 3000 above. Even runs go
    // down and odd ones back up, so each has rows to pass.
    await session.send("Input.synthesizeScrollGesture", {
      ...{ x: 200, y: 400, speed: 6000, gestureSourceType: "mouse" },
      yDistance: results.length % 2 === 0 ? -18_000 : 18_000,
    });
    results.push(await lateShare);
  }
  report("late frames while 2,000 chats pass by", "%", results);
  await service.stop();
});
