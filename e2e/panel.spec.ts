import { type Browser, expect, type Page } from "@playwright/test";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { hourMs } from "@/lib/durations";
import { refuse } from "../service/core/refusals";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { messageOf, openChatAs, phone, restingPlace } from "./testing/app-page";
import { type Content, meetInHikes, send } from "./testing/hikes";
import { storePhoto } from "./testing/stored-file";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid | undefined;
let timelineId: Uuid;

test.beforeEach(async () => {
  ({ service, anna, boris, chatId, timelineId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/** Gives the message's id. */
const write = (by: TestUser, text: string, extra: Content = {}) =>
  send(service, by, timelineId, { text: { text }, ...extra });

const open = (browser: Browser, user: TestUser, options = {}) =>
  openChatAs(browser, service, user, "Hikes", options);
const panel = (page: Page) => page.getByRole("complementary");
const words = (page: Page, text: string) =>
  panel(page).locator("[data-msg-text]", { hasText: text });
const entry = (page: Page, name: string) => page.getByRole("menuitem", { name, exact: true });
const openInfo = async (page: Page, tab?: string) => {
  // The whole head of the chat leads there.
  await page.getByRole("heading", { name: "Hikes" }).click();
  if (tab) await panel(page).getByRole("tab", { name: tab, exact: true }).click();
};

/** Member 1, Member 2 and so on join. */
async function bringCrowd(size: number): Promise<void> {
  for (let place = 1; place <= size; place++) {
    const user = await service.createUser({ name: `Member ${place}`, handle: `member_${place}` });
    await service.as(user).chat.joinChat({ chatId });
  }
}

test("people talk in a thread, and the chat beside it stays where it is", async ({ browser }) => {
  const rootId = await write(anna, "Where to?");
  const firstId = await write(boris, "To the forest", { threadRootMsgId: rootId });
  for (let index = 1; index <= 60; index++) await write(boris, `Line ${index}`);
  const [page, other] = await Promise.all([open(browser, anna), open(browser, boris, phone)]);

  await openInfo(page, "Threads");
  await panel(page)
    .getByRole("button", { name: /Where to\?/ })
    .click();
  await expect(panel(page)).toContainText("1 comment");
  await expect(messageOf(page, rootId).first()).toBeInViewport();
  const before = await restingPlace(messageOf(page, rootId).first());

  await write(boris, "Something new");
  await openInfo(other, "Threads");
  await panel(other)
    .getByRole("button", { name: /Where to\?/ })
    .click();
  await panel(other).getByRole("textbox").fill("Or to the mill");
  await other.keyboard.press("Enter");
  await expect(words(page, "Or to the mill")).toBeVisible();
  await expect(panel(page)).toContainText("2 comments");
  await expect(messageOf(page, rootId).first()).toContainText("2 comments");
  expect(await messageOf(page, rootId).first().boundingBox()).toEqual(before);

  await page.bringToFront();
  await panel(page).getByRole("textbox").fill("The lake");
  await page.keyboard.press("Enter");
  await expect(words(other, "The lake")).toBeVisible();
  // What lies unseen in the chat itself stays unread, though later replies were read.
  await page.waitForTimeout(1000);
  const chat = page.locator("[data-left-peer-key]", { hasText: "Hikes" });
  await expect(chat.locator("[data-slot=badge]")).toBeVisible();

  const msgIds = [firstId, firstId + 62n];
  await service.as(boris).timeline.deleteMessage({ timelineId, msgIds });
  await expect(panel(page)).toContainText("1 comment");
  await words(page, "The lake").click({ button: "right" });
  await entry(page, "Delete").click();
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await expect(panel(page)).toHaveCount(0);
});

test("a chat that ends in comments opens with the message that they belong to", async ({
  browser,
}) => {
  const rootId = await write(boris, "Where to?");
  let msgId = rootId;
  for (let index = 1; index <= 100; index++) {
    msgId = await write(boris, `Line ${index}`, { threadRootMsgId: rootId });
  }
  await service.as(anna).timeline.markRead({ timelineId, msgId });
  const page = await open(browser, anna);
  await expect(messageOf(page, rootId)).toContainText("100 comments");
});

test("a thread that a page begins with follows what its reader writes", async ({ browser }) => {
  const rootId = await write(boris, "Where to?");
  await write(boris, "To the forest", { threadRootMsgId: rootId });
  const page = await open(browser, anna, { viewport: { width: 1280, height: 500 } });
  await page.goto(`${page.url()}?thread=${rootId}`);
  await expect(words(page, "To the forest")).toBeVisible();
  await page.reload();
  await expect(words(page, "To the forest")).toBeVisible();
  for (const day of ["Friday", "Saturday", "Sunday"]) {
    await panel(page)
      .getByRole("textbox")
      .fill(`${"A line\n".repeat(6)}${day}`);
    await page.keyboard.press("Enter");
    await expect(words(page, day)).toBeInViewport({ ratio: 1 });
  }
});

test("pinned messages stand in a list that empties with the pins", async ({ browser }) => {
  const ids = [await write(anna, "Bring tea"), await write(anna, "At six")];
  const pin = (msgId: bigint, pinned: boolean) =>
    service.as(anna).timeline.setPin({ timelineId, msgId, pinned });
  for (const msgId of ids) await pin(msgId, true);
  const page = await open(browser, anna);
  await page.getByRole("button", { name: "Show all pinned" }).click();
  await expect(panel(page)).toContainText("2 pinned");
  await expect(panel(page).locator("[data-active]")).toContainText("At six");
  await pin(ids[0] as bigint, false);
  await expect(panel(page)).toContainText("1 pinned");
  await panel(page).getByText("At six").click({ button: "right" });
  await entry(page, "Unpin").click();
  await expect(panel(page)).toHaveCount(0);
});

test("what was written for later is never lost when it is sent now", async ({ browser }) => {
  const inAnHour = service.clock.now() + hourMs;
  const schedule = (text: string, sendAtMs: number) =>
    service.as(anna).timeline.scheduleMessage({
      timelineId,
      randomId: uuidFromString(randomUuid()),
      text: { text },
      sendAtMs: BigInt(sendAtMs),
    });
  await schedule("Later", inAnHour + 1000);
  await schedule("Sooner", inAnHour);
  await schedule("Never", inAnHour + 2000);
  const page = await open(browser, anna);
  const act = async (text: string, name: string) => {
    if ((await panel(page).count()) === 0) {
      await page.getByTestId("chat-actions").click();
      await page.getByRole("menuitem", { name: /^Scheduled/ }).click();
    }
    await panel(page).getByText(text).click({ button: "right" });
    await entry(page, name).click();
  };
  await page.getByTestId("chat-actions").click();
  await page.getByRole("menuitem", { name: "Scheduled (3)" }).click();
  await expect(panel(page).locator("[data-middle-message-id]")).toHaveText([
    /Sooner/,
    /Later/,
    /Never/,
  ]);

  await act("Never", "Cancel");
  await page.getByRole("button", { name: "Cancel sending" }).click();
  await expect(panel(page)).toContainText("2 scheduled");

  // The service refuses it.
  service.failNext(TimelineService.method.sendMessage, {
    error: refuse("chat", "permissionDenied"),
  });
  await act("Later", "Send now");
  await expect(panel(page)).toHaveCount(0);
  await page.getByRole("button", { name: "failed", exact: true }).click();
  await page.getByRole("button", { name: "Send again" }).click();
  await expect(page.locator("[data-status=sent]")).toHaveCount(1);

  // The answer gets lost after the service took it out.
  service.failNext(TimelineService.method.cancelScheduled, { afterEffect: true });
  await act("Sooner", "Send now");
  await expect(page.locator("[data-status=sent]")).toHaveCount(2);
  await expect(page.locator("[data-middle-message-id]")).toHaveText([/Later/, /Sooner/]);
});

test("what was refused at its time says so, and goes out by hand", async ({ browser }) => {
  const threadRootMsgId = await write(anna, "The plan");
  const page = await open(browser, boris);
  await service.as(boris).timeline.scheduleMessage({
    timelineId,
    threadRootMsgId,
    text: { text: "Lamps too" },
    sendAtMs: BigInt(Date.now() + 2000),
  });
  const forbid = (...forbidden: ContentKind[]) =>
    service.as(anna).chat.updateChat({ chatId, contentPolicy: { forbidden } });
  await forbid(ContentKind.TEXT);
  await page.getByTestId("chat-actions").click();
  await page.getByRole("menuitem", { name: "Scheduled (1)" }).click();
  await panel(page).getByRole("button", { name: "failed", exact: true }).click();
  await forbid();
  await page.getByRole("button", { name: "Send again" }).click();
  await expect(panel(page)).toHaveCount(0);
  await expect(messageOf(page, threadRootMsgId)).toContainText("1 comment");
});

test("the info panel lists all members and whatever is shared, as it comes", async ({
  browser,
}) => {
  await bringCrowd(248);
  const page = await open(browser, anna);
  await openInfo(page);
  await expect(panel(page)).toContainText("250 members");
  await panel(page).getByPlaceholder("Find a member").fill("member 248");
  await expect(panel(page).getByRole("button", { name: /^Member \d/ })).toHaveText([/Member 248/]);
  await panel(page).getByPlaceholder("Find a member").fill("");
  // Only those in view are drawn.
  expect(await panel(page).getByRole("listitem").count()).toBeLessThan(40);

  await panel(page).getByRole("tab", { name: "Media" }).click();
  await expect(panel(page)).toContainText("No media yet");
  const photo = await storePhoto(service, boris, { width: 300, height: 200 }, "teal");
  const photoId = await write(boris, "", { files: [photo] });
  await expect(panel(page).getByRole("tabpanel").getByRole("button")).toHaveCount(1);
  await service.as(boris).timeline.deleteMessage({ timelineId, msgIds: [photoId] });
  await expect(panel(page)).toContainText("No media yet");

  await panel(page).getByRole("tab", { name: "Links" }).click();
  await write(boris, "Look: https://lantern.example/tours, it is new");
  await expect(panel(page).getByRole("link", { name: "Open link" })).toHaveAttribute(
    "href",
    "https://lantern.example/tours",
  );
});

test("whoever is far down a long list of members is mentioned", async ({ browser }) => {
  await bringCrowd(210);
  const page = await open(browser, boris);
  await page.getByRole("textbox").last().pressSequentially("Ask @member_210");
  await page.getByRole("option", { name: /Member 210/ }).click();
  await page.keyboard.press("Enter");
  await expect(page.locator("[data-msg-text]", { hasText: "Ask @member_210" })).toBeVisible();
});

test("a panel is as wide as it was made, in every window, and gives way where there is no room", async ({
  browser,
}) => {
  const page = await open(browser, anna, { viewport: { width: 1440, height: 900 } });
  const width = async (tab: Page) => Math.round((await panel(tab).boundingBox())?.width ?? 0);
  await openInfo(page);
  await expect.poll(() => width(page)).toBe(420);
  const drag = async (by: number) => {
    const x = 1440 - (await width(page)) + 2;
    await page.mouse.move(x, 400);
    await page.mouse.down();
    await page.mouse.move(x - by, 400, { steps: 5 });
    await page.mouse.up();
  };
  await drag(100);
  await expect.poll(() => width(page)).toBe(520);
  const second = await page.context().newPage();
  await second.goto(service.url);
  await second.getByRole("button", { name: /^Hikes/ }).click();
  // It was left open.
  await expect.poll(() => width(second)).toBe(520);
  await page.bringToFront();
  await drag(-900);
  await expect.poll(() => width(page)).toBe(320);
  await second.bringToFront();
  await expect.poll(() => width(second)).toBe(320);
  await page.bringToFront();

  // Too narrow for both: the panel lies over the chat, and the next chat comes without it.
  await page.setViewportSize({ width: 900, height: 800 });
  await expect.poll(() => width(page)).toBeGreaterThan(480);
  await page.getByRole("button", { name: /^Saved Messages/ }).click();
  await expect(panel(page)).toHaveCount(0);
  await page.setViewportSize({ width: 1440, height: 800 });
  await expect(panel(page)).toContainText("Saved Messages");
  await page.keyboard.press("Escape");
  await expect(panel(page)).toHaveCount(0);
  await expect(page.getByRole("heading", { name: "Saved Messages" })).toBeVisible();
});
