/*
 * Has a signed-in page take in messages written straight into the service, and then send its own.
 * Each figure of work is the difference between two readings of the main thread's running time,
 * each taken by `rest` once the page is idle, so late work such as storing is included. That needs
 * the order of `openAccount`: fill the account, sign in, wait until it is live, and come to rest
 * before the first reading. Times of arrival are taken on the wall clock instead, as they begin in
 * the test and end in the page.
 */
import { create } from "@bufbuild/protobuf";
import { expect, type Page, test } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { openPage, signIn } from "../e2e/testing/client-page";
import { idText } from "../service/core/ids";
import type { Content } from "../service/messages/content";
import { sendMessage } from "../service/messages/send";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { fillAccount } from "./large-account";
import { rest, wait } from "./page-work";
import { report } from "./report";

/*
 * What messages cost the page's main thread, storage included and without screens, in a small and in
 * a large account; and how long a thousand messages take to leave the page.
 */

const ONE_BY_ONE = 150;
const HUNDREDS = 10;
const SENT = 1000;
const RUNS = 5;

/**
 * A group's timeline with its owner, in whose name `write` sends.
 */
type Writer = { timelineId: string; userId: string };

/** Everybody who owns one of the groups, and not what they saved for themselves. */
const writersOf = (service: TestService): Writer[] =>
  service.engine
    .look((tx) => tx.tables.chats.where("1"))
    .filter(({ kind }) => kind === ChatKind.GROUP)
    .map(({ timelineId, ownerUserId }) => ({
      timelineId: idText(timelineId),
      userId: idText(ownerUserId),
    }));

function write(service: TestService, { timelineId, userId }: Writer, count: number): void {
  const text = create(FormattedTextSchema, {
    text: "What happened next in this chat, told in some ten words",
  });
  // All `count` messages go into one transaction. This is what sets a hundred at a time apart from
  // a hundred calls with one each.
  service.engine.transact((tx) => {
    for (let index = 0; index < count; index++) {
      sendMessage(tx, timelineId, { userId, origin: "" }, {
        text,
        fileIds: [],
      } as unknown as Content);
    }
  });
}

/** How long a message takes to the page. Whatever is measured says nothing unless it comes. */
async function arrival(page: Page, service: TestService, writer: Writer): Promise<number> {
  // Not awaited yet, as the message it waits for is written further down. Should there be no
  // client, nothing listens and the promise stays open.
  const heard = page.evaluate(
    (timelineId) =>
      new Promise<number>((resolve) => {
        const lastMessages = clientPage.clientAtom.get()?.stores.lastMessages;
        const stop = lastMessages?.listenKey(timelineId, () => {
          stop?.();
          resolve(Date.now());
        });
      }),
    writer.timelineId,
  );
  // The page listens once it has answered something else.
  await page.evaluate(() => {});
  // `Date.now()` because the page's `performance.now()` has another origin than that of the test.
  const start = Date.now();
  write(service, writer, 1);
  return (await heard) - start;
}

async function openAccount(page: Page, service: TestService, user: TestUser, chats: number) {
  // Filled before signing in, so that these messages are there from the start and don't arrive as
  // live ones.
  fillAccount(service, user, { chats, messages: 3 });
  await signIn(page, user);
  await expect(page.getByRole("status")).toHaveText("master, live");
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  await rest(session);
  return session;
}

for (const chats of [100, 10_000]) {
  test(`live messages among ${chats} chats`, async ({ context }) => {
    const service = await startTestService({ pages: "dev" });
    const anna = await service.createUser({ name: "Anna", handle: "anna" });
    const page = await openPage(context, service);
    const session = await openAccount(page, service, anna, chats);
    const writers = writersOf(service);
    const [arrivals, alone, inHundreds]: [number[], number[], number[]] = [[], [], []];
    for (let run = 0; run < RUNS; run++) {
      // Takes the last group in the first run, the one before it in the second, and so on. This
      // comes before the first reading of work, so its cost stays out of the figures below.
      arrivals.push(await arrival(page, service, writers.at(-1 - run) as Writer));
      let before = await rest(session);
      for (let index = 0; index < ONE_BY_ONE; index++) {
        // Steps of 7 spread the messages over the chats. With 100 writers the first 100 messages
        // each reach another chat, and the remaining 50 go round again.
        write(service, writers[(index * 7) % writers.length] as Writer, 1);
        // The pause keeps the messages apart, so that they are less likely to be handled together.
        await wait(15);
      }
      let after = await rest(session);
      // 45 ms of work for 150 messages are 0.3 ms each, reported as 300 µs.
      alone.push((after - before) / ONE_BY_ONE);
      // The page was at rest at this reading, so it also serves as the start for the hundreds.
      before = after;
      for (let index = 0; index < HUNDREDS; index++) {
        write(service, writers[index] as Writer, 100);
        await wait(50);
      }
      after = await rest(session);
      inHundreds.push((after - before) / (HUNDREDS * 100));
    }
    const among = `among ${chats.toLocaleString("en")} chats`;
    report(`a message arrives ${among} after`, "ms", arrivals);
    report(
      `a live message ${among}`,
      "µs",
      alone.map((ms) => ms * 1000),
    );
    report(
      `the same, a hundred at a time`,
      "µs",
      inHundreds.map((ms) => ms * 1000),
    );
    await service.stop();
  });
}

test("a thousand messages leave the page", async ({ context }) => {
  const service = await startTestService({ pages: "dev" });
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const page = await openPage(context, service);
  const session = await openAccount(page, service, anna, 100);
  const [times, work]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    const before = await rest(session);
    times.push(
      await page.evaluate(async (count) => {
        const client = clientPage.clientAtom.get();
        const [timelineId] = client?.stores.timelines.keys() ?? [];
        if (!client || !timelineId) throw new Error("no chat");
        const { pendingMessages } = client.stores;
        const start = performance.now();
        for (let index = 0; index < count; index++) {
          const text = { text: `Message ${index}` } as never;
          // The sends aren't awaited one by one: all thousand are started in one go.
          void client.timeline.send({ target: { timelineId }, text });
        }
        // The listener is added in the same task as the sends, so no answer from the service can
        // slip in between. The time ends when the last pending message is gone.
        await new Promise<void>((resolve) => {
          const stop = pendingMessages.listen(() => {
            if (pendingMessages.size > 0) return;
            stop();
            resolve();
          });
        });
        return performance.now() - start;
      }, SENT),
    );
    // Unlike the time above, this also covers what the page still does after the last message has
    // left.
    work.push((await rest(session)) - before);
  }
  report("1,000 messages sent", "ms", times);
  report("the main thread's work for them", "ms", work);
  await service.stop();
});
