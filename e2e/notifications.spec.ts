import AxeBuilder from "@axe-core/playwright";
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { type Chat, ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { openSignedIn } from "./testing/app-page";
import { startWithTwo } from "./testing/hikes";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;

test.beforeEach(async () => {
  ({ service, anna, boris } = await startWithTwo());
});
test.afterEach(() => service.stop());

/** A group of Anna's that Boris is in. */
async function createGroup(title: string): Promise<Chat> {
  const { chat } = service.as(anna);
  // The handle follows from the title: "Hikes" becomes "our_hikes".
  const group = { kind: ChatKind.GROUP, title, handle: `our_${title.toLowerCase()}` };
  const created = (await chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: created.id });
  return created;
}

type Extras = { threadRootMsgId?: bigint; replyToMsgId?: bigint };
/**
 * Resolves to the service's response, whose message id the tests use for replies and for marking
 * as read.
 */
const say = ({ timelineId }: Chat, text: string, by = boris, extras: Extras = {}) =>
  service.as(by).timeline.sendMessage({
    target: { to: { case: "timelineId", value: timelineId as Uuid } },
    randomId: uuidFromString(randomUuid()),
    text: { text },
    ...extras,
  });

/** What the system was asked to show and what sounded, in all pages of a browser. */
class Heard {
  notifications: string[] = [];
  sounds = 0;

  async listen(context: BrowserContext): Promise<void> {
    // Bindings belong to the context, so calls from all its tabs land in this one object, and a
    // message told by two tabs shows up twice.
    await context.exposeBinding("noted", (_, text: string) => void this.notifications.push(text));
    await context.exposeBinding("sounded", () => void this.sounds++);
    // Runs anew at each load, so a reload sets `isLooking` back to false. `click` is replaced with
    // every notification and presses the latest one of that page. `onclick` is read only at the
    // press, so the page may set it after construction.
    await context.addInitScript(`
      globalThis.Notification = class {
        static permission = "granted";
        constructor(title, { body }) {
          noted(title + " | " + body);
          globalThis.click = () => this.onclick();
        }
        close() {}
      };
      HTMLMediaElement.prototype.play = async () => sounded();
      // The browser would say that somebody looks at each of its pages.
      globalThis.isLooking = false;
      document.hasFocus = () => globalThis.isLooking;
    `);
  }
}

async function open(page: Page, user: TestUser): Promise<void> {
  await openSignedIn(page, service, user);
  await isThere(page);
}

/** The page is in step with the service. */
const isThere = (page: Page) =>
  expect(page.getByRole("button", { name: /Saved Messages/ })).toBeVisible();
/**
 * Changes only what `document.hasFocus()` answers. No focus event goes with it, so the page learns
 * of it when it asks next.
 */
const look = (page: Page, isLooking: boolean) =>
  page.evaluate((value) => Object.assign(globalThis, { isLooking: value }), isLooking);
const bell = (page: Page) => page.getByRole("button", { name: "Notifications" });

test("a message in three tabs is told once, where the user looks", async ({ context }) => {
  const heard = new Heard();
  await heard.listen(context);
  const hikes = await createGroup("Hikes");
  const first = await context.newPage();
  await open(first, anna);
  const [second, third] = [await context.newPage(), await context.newPage()];
  // The tabs share one context and with it the stored sign-in, so opening the address is enough.
  for (const page of [second, third]) {
    await page.goto(service.url);
    await isThere(page);
  }
  await say(hikes, "Who comes along?");
  // The poll passes with the first entry. A duplicate from another tab that came later would be
  // caught by the count below.
  await expect.poll(() => heard.notifications).toEqual(["Hikes | Boris Koch: Who comes along?"]);
  for (const page of [first, second, third]) await expect(page).toHaveTitle(/^\(\d\) Ulmera$/);

  await look(third, true);
  await say(hikes, "On Saturday");
  // While one tab is being looked at, a message makes a sound and no notification, and only one of
  // the three tabs plays it.
  await expect.poll(() => heard.sounds).toBe(1);
  await look(third, false);
  const read = await say(hikes, "At nine");
  // On the phone it was read at once.
  const { timelineId } = hikes;
  await service.as(anna).timeline.markRead({ timelineId, msgId: read.message?.msgId });
  // Time for a delayed notification or sound to come out. Both counts have to stay at 1, as the
  // message was read before anything was told.
  await first.waitForTimeout(2500);
  expect(heard).toMatchObject({ notifications: { length: 1 }, sounds: 1 });
  await expect(first).toHaveTitle("Ulmera");

  await look(third, true);
  const { message } = await say(hikes, "Is ten fine too?", anna);
  const answer = await say(hikes, "Even better", boris, { replyToMsgId: message?.msgId });
  // The first page tells of it too.
  const card = third.locator("[data-sonner-toast]").filter({ hasText: "Boris Koch replied" });
  // Under the pointer it would stay for ever.
  await card.hover();
  // Reading the reply elsewhere has to remove the toast even though the pointer holds it.
  await service.as(anna).timeline.markRead({ timelineId, msgId: answer.message?.msgId });
  await expect(card).toHaveCount(0);
});

test("after a night away nothing is told of what was read elsewhere", async ({ context }) => {
  const heard = new Heard();
  await heard.listen(context);
  const [hikes, studio] = [await createGroup("Hikes"), await createGroup("Studio")];
  const page = await context.newPage();
  let isAway = false;
  let cut = () => {};
  // Has to be set before the page opens its socket. While `isAway` is true every new connection is
  // closed at once, so attempts to reconnect fail.
  await page.routeWebSocket(/\/ws$/, (socket) => {
    if (isAway) return void socket.close();
    const server = socket.connectToServer();
    // Set again for each connection, so `cut` closes the current one, on both sides.
    cut = () => {
      void server.close();
      void socket.close();
    };
  });
  await open(page, anna);
  // The flag comes first: after a cut without it, a quick reconnect could slip through.
  isAway = true;
  cut();
  await expect(page.getByRole("status").filter({ hasText: /Reconnect in|Waiting/ })).toBeVisible();
  for (let count = 1; count <= 500; count++) {
    const { message } = await say(count % 2 ? hikes : studio, `@anna_l ${count}`);
    const { timelineId } = count % 2 ? hikes : studio;
    // Odd counts go to Hikes and even ones to Studio. 499 and 500 are thus the last message of
    // each chat, and marking these two as read is meant to cover the 250 in each.
    if (count > 498) {
      await service.as(anna).timeline.markRead({ timelineId, msgId: message?.msgId });
    }
  }
  // The only message left unread, and so the only one that may be told on return.
  await say(studio, "Good morning");
  await page.evaluate(() => {
    const now = Date.now;
    // Moves the page's clock by 8 × 3,600,000 ms, which is eight hours. Timers keep their normal
    // pace.
    Date.now = () => now() + 8 * 3_600_000;
  });
  isAway = false;
  // The page may be back by itself first, and the button gone.
  await page
    .getByRole("button", { name: "Try now" })
    .click({ timeout: 3000 })
    .catch(() => {});
  await expect(
    page.getByRole("region", { name: "Ulmera" }).getByText("Good morning"),
  ).toBeVisible();
  await expect.poll(() => heard.notifications).toEqual(["Studio | Boris Koch: Good morning"]);
  // The poll above ends at the first match. This second lets any late notification about the 500
  // read messages show itself.
  await page.waitForTimeout(1000);
  expect(heard.notifications).toHaveLength(1);
});

test("a notification leads to what it names, and an invitation is answered in its row", async ({
  context,
}) => {
  const heard = new Heard();
  await heard.listen(context);
  // Seven more groups fill the list of chats, which matters for the low window further down.
  for (let count = 1; count <= 7; count++) await createGroup(`Team${count}`);
  const hikes = await createGroup("Hikes");
  const { chat: board } = await service
    .as(boris)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Board", joinPolicy: JoinPolicy.INVITE_ONLY });
  const own = await say(hikes, "Where do we meet?", anna);
  // Sixty messages separate the reply from the message it answers, so the chat has to open at the
  // reply to pass.
  for (let count = 0; count < 60; count++) await say(hikes, `Small talk ${count}`);
  const page = await context.newPage();
  await open(page, anna);
  await say(hikes, "At the station", boris, { replyToMsgId: own.message?.msgId });
  await expect.poll(() => heard.notifications.length).toBe(1);
  await page.evaluate("click()");
  await expect(page.getByRole("heading", { name: "Hikes", exact: true })).toBeVisible();
  await expect(page.getByText("At the station").last()).toBeInViewport();

  await service.as(boris).invite.inviteUser({ chatId: board?.id, userId: uuidFromString(anna.id) });
  // The reply and the invitation. Opening the chat from the notification has not taken the reply
  // off the count.
  await expect(bell(page)).toHaveText("2");
  await bell(page).click();
  await expect(page).toHaveURL(/[?&]notifications/);
  const waiting = page.getByRole("list", { name: "Awaiting reply" });
  await expect(waiting).toContainText("Boris Koch invited you to Board");
  // Only the footer is examined, and here every violation counts, whatever its impact.
  const { violations } = await new AxeBuilder({ page }).setLegacyMode().include("footer").analyze();
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
  await waiting.getByRole("button", { name: "Accept" }).click();
  await expect(page.getByRole("heading", { name: "Board", exact: true })).toBeVisible();
  await expect(waiting).toBeHidden();

  // In a low window the notifications leave the list of chats no room.
  await page.setViewportSize({ width: 900, height: 700 });
  await bell(page).click();
  await page.getByRole("button", { name: /^Boris Koch replied to you/ }).click();
  await expect(page.getByRole("heading", { name: "Hikes", exact: true })).toBeVisible();
  const row = page.locator("[data-left-peer-key]", { hasText: "Hikes" });
  // A ratio of 1 asks for the whole row: one that is cut off at the edge of the list doesn't pass.
  await expect(row).toBeInViewport({ ratio: 1 });
  await expect(bell(page)).toHaveText("");
  await bell(page).click();
  await page.getByRole("button", { name: /^Boris Koch replied to you/ }).hover();
  await page.getByRole("button", { name: "Delete" }).click();
  await expect(page.getByText("Nothing yet")).toBeVisible();
});

test("a notification leads past an open dialog, and what was typed into it waits there", async ({
  context,
}) => {
  const heard = new Heard();
  await heard.listen(context);
  const hikes = await createGroup("Hikes");
  await createGroup("Garden");
  const page = await context.newPage();
  await open(page, anna);
  const garden = page.getByRole("button", { name: /^Garden/ }).first();
  // Goes to the other chat first, so that a following notification for Hikes really has to leave
  // the place where the dialog is open.
  const begin = async (entry: string) => {
    await garden.click();
    await page.getByRole("button", { name: "Attach", exact: true }).click();
    await page.getByRole("menuitem", { name: entry }).click();
  };
  const fields = page.getByRole("dialog").getByRole("textbox");
  const follow = async (text: string) => {
    // Counted before sending, so the helper can be used again after earlier notifications.
    const count = heard.notifications.length;
    await say(hikes, text);
    await expect.poll(() => heard.notifications.length).toBe(count + 1);
    await page.evaluate("click()");
    await expect(page.getByRole("heading", { name: "Hikes", exact: true })).toBeVisible();
    // The dialog has to make way by itself; nothing here closes it or confirms that it may go.
    await expect(page.getByRole("dialog")).toHaveCount(0);
    await expect(page.getByText(text).last()).toBeInViewport();
  };

  await begin("Poll");
  await fields.nth(0).fill("When?");
  await fields.nth(1).fill("at six");
  await follow("Who comes along?");
  // What is set aside outlives the page.
  await page.reload();
  await begin("Poll");
  await expect(fields.nth(0)).toHaveValue("When?");
  await expect(fields.nth(1)).toHaveValue("at six");
  await page.getByRole("button", { name: "Cancel" }).click();
  // Cancel, unlike being led away, throws the draft away, so the new poll starts empty.
  await begin("Poll");
  await expect(fields.nth(0)).toHaveValue("");
  await page.getByRole("button", { name: "Cancel" }).click();

  const report = async () => {
    await page.getByRole("button", { name: "Home" }).click();
    await page.getByRole("button", { name: "More" }).click();
    await page.getByRole("menuitem", { name: "Report a problem" }).click();
  };
  await report();
  await fields.first().fill("The lamp is too bright");
  // The bytes are no real image. The test needs only an attached file with an image's name and
  // type.
  const screenshot = { name: "lamp.png", mimeType: "image/png", buffer: Buffer.from("light") };
  await page.getByRole("dialog").locator("input[type=file]").setInputFiles(screenshot);
  await follow("And who brings lamps?");
  await report();
  await expect(fields.first()).toHaveValue("The lamp is too bright");
  // The button stands for the attached file: the screenshot has to be kept along with the text.
  await expect(page.getByRole("button", { name: "Remove screenshot" })).toBeVisible();
});

test("a status is seen by others soon after it was typed", async ({ browser }) => {
  await createGroup("Hikes");
  // `browser.newPage()` creates a context for each page, so Anna is signed in twice, as on two
  // devices.
  const [page, other] = [await browser.newPage(), await browser.newPage()];
  await open(page, anna);
  await open(other, anna);
  await page.getByRole("button", { name: "Status" }).click();
  await page.getByRole("textbox", { name: "Custom status" }).fill("Heads down");
  await page.getByRole("button", { name: "Custom status" }).click();
  await page.getByRole("combobox", { name: "Search emoji" }).fill("headphone");
  await page.getByRole("option").first().click();
  await page.getByRole("button", { name: "Away" }).click();
  // No save button was pressed, so the status has to travel by itself. `.?` leaves room for one
  // more character after the emoji, such as a variation selector.
  await expect(other.getByRole("button", { name: /^Anna 🎧.? Heads down$/ })).toBeVisible();
  await other.getByRole("button", { name: "Status" }).click();
  await expect(other.getByRole("button", { name: "Away", pressed: true })).toBeVisible();
});
