/*
 * Moves one user's call between a laptop and a phone while their lines break and mend, and checks
 * that only the device joined last keeps it. The open fixture gives each device its own browser
 * and its own Line between page and service, so one can be cut off while the other goes on. After
 * each move expectOn compares the pages, the service's list of participants and the sound that
 * reaches Boris. The steps build on each other: each starts from the device that the one before
 * left in the call.
 */
import { type BrowserContextOptions, expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { CallService } from "@proto/ulmera/v1/rpc/call_pb";
import { idText } from "../service/core/ids";
import type { TestService, TestUser } from "../service/testing";
import { chatButton, desktop, findChat, openSignedIn, phone } from "./testing/app-page";
import { test as base, playsUnasked, receivedBy, watchPeers } from "./testing/callers";
import { meetInHikes } from "./testing/hikes";
import { Line } from "./testing/line";

/* Anna talks with Boris, now on her laptop, now on her phone. Each device is a browser of its own. */

type Device = { page: Page; line: Line };

declare global {
  /** All that a page has told its user in passing. */
  var toasts: Set<string>;
}

/**
 * Toasts go away by themselves, so looking at the end could miss one. The observer notes each text
 * as it appears, and the set makes it harmless to meet the same toast again.
 */
function watchToasts(): void {
  globalThis.toasts = new Set();
  new MutationObserver(() => {
    for (const { textContent } of document.querySelectorAll("[data-sonner-toast]")) {
      toasts.add(textContent ?? "");
    }
  }).observe(document, { subtree: true, childList: true });
}

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;

const test = base.extend<{
  open: (user: TestUser, options: BrowserContextOptions) => Promise<Device>;
}>({
  open: async ({ openBrowser }, use) => {
    const lines: Line[] = [];
    // use() hands the function to the test and returns when the test is over; only then are the
    // lines closed.
    await use(async (user, options) => {
      const browser = await openBrowser(playsUnasked);
      const page = await (await browser.newContext({ locale: "en-GB", ...options })).newPage();
      const line = await Line.to(service.url);
      lines.push(line);
      await page.addInitScript(watchPeers);
      await page.addInitScript(watchToasts);
      // The page gets the line's address and not the service's own, so that breaking the line cuts
      // this device off.
      await openSignedIn(page, service, user, line.url);
      await findChat(page, "Hikes");
      await chatButton(page, "Hikes").click();
      await expect(page.locator("[data-message-list]")).toBeVisible();
      return { page, line };
    });
    for (const line of lines) line.close();
  },
});

test.beforeEach(async () => {
  ({ service, anna, boris, chatId } = await meetInHikes());
});
test.afterEach(() => service.stop());

const leaving = ({ page }: Device) => page.getByRole("button", { name: "Leave call" }).last();

async function join(device: Device): Promise<void> {
  const { page } = device;
  // The button reads "Call" when nobody is in the call and "Join call" when somebody is, so the
  // same step serves the first and later devices.
  await page
    .getByRole("main")
    .getByRole("button", { name: /^(Call|Join call)$/ })
    .first()
    .click();
  await expect(leaving(device)).toBeVisible();
}

/** Nothing of the room is left in the page: it neither hears nor is heard. */
const isOut = ({ page }: Device) =>
  page.evaluate(() => [...peers].every(({ connectionState }) => connectionState === "closed"));

test("a call stays on the device that somebody joined on last", async ({ open }) => {
  const [his, laptop, mobile] = await Promise.all([
    open(boris, desktop),
    open(anna, desktop),
    open(anna, phone),
  ]);
  /** Boris hears Anna on this device, or not at all, and neither device has said a word of it. */
  const expectOn = async (device: Device | null) => {
    for (const other of [laptop, mobile]) {
      if (other === device) continue;
      await expect(leaving(other)).toBeHidden();
      await expect.poll(() => isOut(other)).toBe(true);
    }
    const { callParticipants } = await service.as(boris).sync.getChatState({ chatId });
    // The service's id is turned into text to compare it with the user's id.
    const isListed = callParticipants.some(({ userId }) => idText(userId) === anna.id);
    expect(isListed).toBe(device !== null);
    if (device) {
      // The counter is a running total, so only its growth from here on counts: from 50,000 it
      // would have to pass 52,000.
      const { soundBytes } = await receivedBy(his.page);
      const heard = async () => (await receivedBy(his.page)).soundBytes - soundBytes;
      await expect.poll(heard).toBeGreaterThan(2000);
      await expect(leaving(device)).toBeVisible();
    }
    for (const { page } of [laptop, mobile]) {
      expect(await page.evaluate(() => [...toasts])).toEqual([]);
    }
  };

  await join(his);
  await join(laptop);
  await join(mobile);
  await expectOn(mobile);
  await join(laptop);
  await expectOn(laptop);

  // With its line down the laptop can't learn that the phone takes over; it has to give way once
  // the line is mended.
  laptop.line.break();
  await join(mobile);
  laptop.line.mend();
  await expectOn(mobile);

  // The other way round, and the one whose line is broken leaves.
  mobile.line.break();
  await join(laptop);
  // This leave is pressed while the phone is cut off. When it gets through at last, it must not
  // take Anna out of the call on the laptop.
  await leaving(mobile).click();
  mobile.line.mend();
  await expectOn(laptop);

  // The laptop hangs while it loads anew, and she goes on by phone.
  await laptop.page.route(/\/signed-in-app-/, async (route) => {
    await leaving(mobile).waitFor();
    await route.continue();
  });
  // Waiting for the full load would never end: the held request waits for the phone, which joins
  // only on the next line. The reload also starts the laptop's toasts and peers afresh.
  await laptop.page.reload({ waitUntil: "commit" });
  await join(mobile);
  // Counts calls over the whole test, so this waits for the first one before the outcome is
  // judged.
  await expect.poll(() => service.calls(CallService.method.updateSelf).length).toBe(1);
  await expectOn(mobile);
  await join(laptop);
  await expectOn(laptop);

  laptop.line.break();
  await join(mobile);
  await leaving(mobile).click();
  await expect(leaving(mobile)).toBeHidden();
  laptop.line.mend();
  // The phone has joined and left in the meantime, so the mended laptop must not bring Anna back:
  // null expects her on neither device and not in the service's list.
  await expectOn(null);
});
