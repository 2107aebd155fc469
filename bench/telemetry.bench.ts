/*
 * Opens two builds of the app, each with a service, an account and a browser context of its own,
 * and gives the same tasks to both by turns. Some results are points in time, such as the first
 * chat or the last message seen; the others are work, taken as the difference between two answers
 * of rest(). Each task ends with rest(), so what it leaves behind is not charged to the next. The
 * pages and services stay up throughout, so later tasks meet the messages that earlier ones wrote.
 */
import { create } from "@bufbuild/protobuf";
import { type CDPSession, expect, type Page, test } from "@playwright/test";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { signIn } from "../e2e/testing/app-page";
import { idText } from "../service/core/ids";
import type { Content } from "../service/messages/content";
import { sendMessage } from "../service/messages/send";
import { startTestService, type TestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { rest, wait } from "./page-work";
import { report } from "./report";

/*
 * What telemetry costs the page: the same app built with it and without, side by side, so that whatever
 * else the machine does costs both.
 */

const RUNS = 5;
/** What is fast depends the most on when the next frame is due. */
const RELOADS = 15;
const CHATS = 200;
const MESSAGES = 1000;
const LETTERS = 100;

declare global {
  /** When the first chat stood there, in milliseconds since the page was asked for. */
  var firstChatAt: number;
}

function watchFirstChat(): void {
  // The init script runs anew in each document, so a reload starts from 0 and a time above 0
  // belongs to the new page.
  globalThis.firstChatAt = 0;
  const look = () => {
    if (document.querySelector("[data-left-peer-key]")) globalThis.firstChatAt = performance.now();
    else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

type Side = { service: TestService; page: Page; session: CDPSession };

const chatRow = (page: Page) => page.locator("[data-left-peer-key]").first();

/** A message in one chat after another, by the owner of each, and a word that the last one begins with. */
async function write(service: TestService, pauseMs: number, lastWord = ""): Promise<void> {
  // Chats without an owner are left out, since the owner is the one who writes.
  const chats = service.engine
    .look((tx) => tx.tables.chats.where("1"))
    .filter(({ ownerUserId }) => idText(ownerUserId));
  for (let index = 0; index < MESSAGES; index++) {
    // Steps of 7 keep neighbours apart. With 200 chats each still gets one message in every 200,
    // as 7 and 200 share no factor: 0, 7 and so on to 196, then 3.
    const chat = chats[(index * 7) % chats.length] as (typeof chats)[number];
    const words = "What happened next in this chat, told in some ten words";
    const text = create(FormattedTextSchema, {
      text: index === MESSAGES - 1 ? `${lastWord} ${words}` : words,
    });
    const writer = { userId: idText(chat.ownerUserId), origin: "" };
    service.engine.transact((tx) =>
      sendMessage(tx, idText(chat.timelineId), writer, { text, fileIds: [] } as unknown as Content),
    );
    // A pause after each ten messages, 100 in all: at 20 ms these alone take 2 seconds.
    if (index % 10 === 9) await wait(pauseMs);
  }
}

test("the page with telemetry and without", async ({ browser }) => {
  test.setTimeout(600_000);
  const open = async (pages: string): Promise<Side> => {
    const service = await startTestService({ pages });
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    fillAccount(service, anna, { chats: CHATS, messages: 20 });
    const context = await browser.newContext({ locale: "en-GB", reducedMotion: "reduce" });
    await context.addInitScript(watchFirstChat);
    const page = await context.newPage();
    await page.goto(service.url);
    await signIn(page, anna);
    await expect(chatRow(page)).toBeVisible({ timeout: 60_000 });
    const session = await context.newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    await rest(session);
    return { service, page, session };
  };
  // The order has to match compare(), which prints index 0 as the side with telemetry.
  const sides = [await open("page"), await open("page-silent")];

  /** Measures both in turn, and prints each. */
  const compare = async (
    name: string,
    measureOne: (side: Side) => Promise<number>,
    runs = RUNS,
  ) => {
    const results: [number[], number[]] = [[], []];
    for (let run = 0; run < runs; run++) {
      for (const [index, side] of sides.entries()) results[index]?.push(await measureOne(side));
    }
    report(`${name}, with telemetry`, "ms", results[0]);
    report(`${name}, without`, "ms", results[1]);
  };

  const reload = async ({ page, session }: Side) => {
    await page.reload();
    await expect.poll(() => page.evaluate(() => firstChatAt)).toBeGreaterThan(0);
    const at = await page.evaluate(() => firstChatAt);
    await rest(session);
    return at;
  };
  await compare("a reload until the first chat", reload, RELOADS);
  const work = async ({ session }: Side, doIt: () => Promise<unknown>) => {
    // Waits out what is still going on and answers the total so far: 5200 before and 6000 after
    // make 800 for the task.
    const before = await rest(session);
    await doIt();
    return (await rest(session)) - before;
  };
  await compare("work for 1,000 live messages", (side) =>
    work(side, () => write(side.service, 20)),
  );
  /** As fast as the service takes them, which here also reads the telemetry: some 40 ms of it. */
  const untilSeen = async ({ service, page, session }: Side) => {
    const startedAt = Date.now();
    // New in each run, so that a message of an earlier run cannot end the wait.
    const lastWord = `Last-${startedAt}`;
    // The page starts to look, once a frame, before the first message is written. Awaiting this
    // before write() would never end.
    const seen = page.evaluate(async (word) => {
      while (!document.body.textContent?.includes(word)) await new Promise(requestAnimationFrame);
      return Date.now();
    }, lastWord);
    await write(service, 0, lastWord);
    const seenAt = await seen;
    await rest(session);
    return seenAt - startedAt;
  };
  await compare("1,000 live messages until the last is seen", untilSeen);
  await compare("work for a scroll through the chats", (side) =>
    work(side, () =>
      side.session.send("Input.synthesizeScrollGesture", {
        ...{ x: 150, y: 400, speed: 6000, gestureSourceType: "mouse" },
        yDistance: -6000,
      }),
    ),
  );
  // Done on both sides before anything is measured, because the next task types into the message
  // box of an open chat.
  for (const { page } of sides) await chatRow(page).click();
  // Nothing here empties the box between runs, so the second run types after 100 letters and the
  // fifth after 400, on both sides alike.
  await compare("work for 100 letters", (side) =>
    work(side, () =>
      side.page.getByRole("textbox", { name: "Message" }).pressSequentially("a".repeat(LETTERS)),
    ),
  );
  for (const { page, service } of sides) {
    await page.context().close();
    await service.stop();
  }
});
