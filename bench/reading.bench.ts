/*
 * Scrolls through a long chat and then opens it repeatedly, in a browser with a real layout. A
 * script installed before the page loads records the time between frames throughout; `scroll`
 * empties that record, runs one gesture and reads it. For the openings the test goes to the other
 * chat and back, and takes the time within the page. These are therefore openings of a chat that
 * has been shown before.
 */
import { type Page, test } from "@playwright/test";
import { signIn } from "../e2e/testing/app-page";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { report } from "./report";

/*
 * A chat of 5,000 messages in the real page: how soon it opens, and whether scrolling keeps time.
 */

const MESSAGES = 5000;
const ROWS = 1000;
const RUNS = 15;

declare global {
  /** Milliseconds between the frames since the last look. */
  var frameTimes: number[];
}

/**
 * Allows letters or digits straight before the title in the button's name. The pattern has no end,
 * so 1 would match "Group 10" too; with two chats that can't happen.
 */
const chatRow = (page: Page, index: number) =>
  page
    .getByRole("region", { name: "Ulmera" })
    .getByRole("button", { name: new RegExp(`^\\w*Group ${index}`) });

/** Scrolls as a wheel does, and gives the times between frames. */
async function scroll(page: Page, distance: number, speed: number): Promise<number[]> {
  const session = await page.context().newCDPSession(page);
  await page.evaluate(() => {
    // Drops the frames from before the gesture. The script in the page looks the global up in each
    // frame, so it goes on with the new array.
    frameTimes = [];
  });
  // Answers when the gesture is over. A positive distance scrolls up, towards older messages, and
  // speed is in pixels per second.
  await session.send("Input.synthesizeScrollGesture", {
    x: 800,
    y: 400,
    yDistance: distance,
    speed,
    gestureSourceType: "mouse",
  });
  await session.detach();
  return page.evaluate(() => frameTimes);
}

test("reading", async ({ browser }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: 2, messages: MESSAGES });
  const context = await browser.newContext({
    locale: "en-GB",
    viewport: { width: 1280, height: 800 },
  });
  const page = await context.newPage();
  // Has to be added before `goto`, as it runs only in documents loaded after it.
  await page.addInitScript(() => {
    globalThis.frameTimes = [];
    let last = performance.now();
    const look = (now: number) => {
      frameTimes.push(now - last);
      last = now;
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await page.goto(service.url);
  await signIn(page, anna);
  await chatRow(page, 0).click();
  await page.locator("[data-middle-message-id]").first().waitFor();
  // Gives the opening time to settle, so that its frames don't mix with those of scrolling.
  await page.waitForTimeout(3000);

  // 1000 rows of 42 pixels are 42,000 pixels, which take 14 seconds each way at a speed of 3000.
  const rowHeight = 42;
  const times = [
    ...(await scroll(page, ROWS * rowHeight, 3000)),
    ...(await scroll(page, -ROWS * rowHeight, 3000)),
  ];
  // At 60 Hz a frame is due about every 16.7 ms, so one after more than 25 is late by over half a
  // frame. 17 such among 1700 give 1.00 %.
  const late = times.filter((time) => time > 25).length;
  console.log(
    `late frames over 1,000 messages up and back`.padEnd(52),
    `${((late / times.length) * 100).toFixed(2)} % of ${times.length}, longest ${Math.round(Math.max(...times))} ms`,
  );

  const openings: number[] = [];
  while (openings.length < RUNS) {
    // Leaves the measured chat first, so that pressing on it has something to open.
    await chatRow(page, 1).click();
    await page.locator("[data-middle-message-id]").first().waitFor();
    await page.waitForTimeout(500);
    openings.push(
      await chatRow(page, 0).evaluate(async (row) => {
        // Clock and click are both in the page, so the way from the test to the browser isn't
        // counted.
        const start = performance.now();
        // The list of the chat being left. Messages count only in another element than this one,
        // or those of the old chat would end the wait at once; it relies on the page making a new
        // list for each chat.
        const before = document.querySelector("[data-message-list]");
        (row as HTMLElement).click();
        return new Promise<number>((resolve) => {
          const look = () => {
            const list = document.querySelector("[data-message-list]");
            const isThere = list !== before && list?.querySelector("[data-middle-message-id]");
            // It is in this frame, which is on screen when the next one begins.
            requestAnimationFrame(() => (isThere ? resolve(performance.now() - start) : look()));
          };
          look();
        });
      }),
    );
  }
  report("press on a chat to its messages on screen", "ms", openings);
  await service.stop();
});
