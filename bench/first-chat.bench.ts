/*
 * Starts the client several times over and times how long chats take to open after each start. The
 * account is filled once; each round then reloads the page, waits until it is idle, opens "Group
 * 1" and after it three more chats. `openChat` plants a promise in the page before it clicks, and
 * collects it afterwards, so both ends of the time are taken on the page's own clock.
 */
import { expect, type Page, test } from "@playwright/test";
import { chatButton, desktop, signIn } from "../e2e/testing/app-page";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { rest } from "./page-work";
import { report } from "./report";

/*
 * How long the first press on a chat takes after a start, beside later ones. Aim: twice as long at most.
 */

const STARTS = 7;
const LATER = 3;

/**
 * Kept on the global object because one `evaluate` creates the promise and a later one awaits it.
 */
declare global {
  var opened: Promise<number>;
}

/** Milliseconds from the press until messages of the chat are drawn. */
async function openChat(page: Page, title: string): Promise<number> {
  // The block returns nothing, so this call ends as soon as the listener is set. Were the promise
  // returned, it would wait for a click that comes only afterwards.
  await page.evaluate((name) => {
    globalThis.opened = new Promise((resolve) => {
      const look = (pressedAt: number) => {
        const isNamed = document.querySelector("main h1")?.textContent === name;
        const isThere = isNamed && document.querySelector("main [data-middle-message-id]");
        requestAnimationFrame((now) => (isThere ? resolve(now - pressedAt) : look(pressedAt)));
      };
      // Capturing hears the click before the handlers of the button itself. Its `timeStamp` and
      // the time given to `requestAnimationFrame` share one origin, so they can be subtracted.
      addEventListener("click", ({ timeStamp }) => look(timeStamp), { capture: true, once: true });
    });
  }, title);
  await chatButton(page, title).first().click();
  return page.evaluate(() => opened);
}

test("the first chat after a start", async ({ browser }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: 9, messages: 40 });
  const context = await browser.newContext({
    locale: "en-GB",
    reducedMotion: "reduce",
    ...desktop,
  });
  const page = await context.newPage();
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(chatButton(page, "Group 1")).toBeVisible();
  const session = await context.newCDPSession(page);
  // Counts the thread's running time instead of time on the clock; `rest` compares these figures.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  const [first, later]: [number[], number[]] = [[], []];
  for (let start = 0; start < STARTS; start++) {
    await page.goto(new URL("#/app", service.url).href);
    // A `goto` that changes only the hash loads no new document; the reload is what makes this a
    // start.
    await page.reload();
    await expect(chatButton(page, "Group 1")).toBeVisible();
    // Work left over from the start would otherwise slow the first press.
    await rest(session);
    first.push(await openChat(page, "Group 1"));
    // Groups 2 to 4, so seven starts give 7 first times and 21 later ones.
    for (let chat = 2; chat < 2 + LATER; chat++) later.push(await openChat(page, `Group ${chat}`));
  }
  report("the first chat after a start", "ms", first);
  report("a later one", "ms", later);
  await context.close();
  await service.stop();
});
