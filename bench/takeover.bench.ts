/*
 * Closes the tab whose status says master while messages are being written, and notes in the tab
 * that is left when each arrives. Message n has the text n, so its arrival and its writing time
 * are matched by index. The tab that is left becomes the one to close in the next run, which is
 * why each run first waits for both statuses.
 */
import { create } from "@bufbuild/protobuf";
import { expect, type Page, test } from "@playwright/test";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { openPage, signIn } from "../e2e/testing/client-page";
import { idText } from "../service/core/ids";
import type { Content } from "../service/messages/content";
import { sendMessage } from "../service/messages/send";
import { startTestService } from "../service/testing";
import { fillAccount } from "./large-account";
import { wait } from "./page-work";
import { report } from "./report";

/*
 * How long messages wait at most when the tab that works for the others is closed, in a large account.
 */

const CHATS = 5000;
const RUNS = 9;
const MESSAGES = 60;

/** When the page has each of so many messages, which count up, in epoch milliseconds. */
const arrivalsIn = (page: Page, timelineId: string) =>
  page.evaluate(
    ([id, count]) =>
      new Promise<number[]>((resolve) => {
        // arrivals[n] is when message n was known to be in. The table holds just the last message
        // of the chat, so one change can stand for several: with 2 entries and the text 4, entries
        // 2, 3 and 4 get the same time. A text that is no number gives NaN and adds nothing.
        const arrivals: number[] = [];
        const lastMessages = clientPage.clientAtom.get()?.stores.lastMessages;
        const stop = lastMessages?.listen(() => {
          const last = Number(lastMessages.get(id)?.text?.text);
          while (arrivals.length <= last) arrivals.push(Date.now());
          if (arrivals.length < count) return;
          stop?.();
          resolve(arrivals);
        });
      }),
    [timelineId, MESSAGES] as const,
  );

test("another tab takes over", async ({ context }) => {
  const service = await startTestService({ pages: "dev" });
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fillAccount(service, anna, { chats: CHATS, messages: 3 });
  const [group] = service.engine
    .look((tx) => tx.tables.chats.where("1"))
    .filter((chat) => chat.title);
  const [timelineId, userId] = [idText(group?.timelineId), idText(group?.ownerUserId)];
  const write = (text: string) =>
    service.engine.transact((tx) => {
      const content = { text: create(FormattedTextSchema, { text }), fileIds: [] };
      sendMessage(tx, timelineId, { userId, origin: "" }, content as unknown as Content);
    });

  let master = await openPage(context, service);
  await signIn(master, anna);
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await expect(master.getByRole("status")).toHaveText("master, live", { timeout: 60_000 });
    const next = await openPage(context, service);
    await expect(next.getByRole("status")).toHaveText("slave, live", { timeout: 60_000 });
    // Both pages have other things to do after a start.
    await wait(5000);
    const arriving = arrivalsIn(next, timelineId);
    // Not awaited, so that writing begins while the tab is still closing. The other tab has been
    // asked to watch before that.
    void master.close();
    const written: number[] = [];
    while (written.length < MESSAGES) {
      // Epoch time, as in the page, because performance.now() counts from a different origin in
      // each.
      written.push(Date.now());
      write(`${written.length - 1}`);
      await wait(30);
    }
    const arrivals = await arriving;
    // The longest wait of this run: written at 1300 and there at 1900 makes 600. An arrival
    // without a writing time counts as 0.
    times.push(Math.max(...arrivals.map((at, index) => at - (written[index] ?? at))));
    master = next;
  }
  report("longest wait when another tab takes over", "ms", times);
  await service.stop();
});
