/*
 * Checks the news, the feedback form and the first page, with a new service and a signed-in Anna
 * for each test. Posts are published straight on the service and then looked for on the page, and
 * what the form sent is read back from the calls that the service recorded. One test replaces both
 * the service and Anna by those of a company, so the shared variables have to be read at the time
 * of use.
 */
import AxeBuilder from "@axe-core/playwright";
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { NewsActionKind } from "@proto/ulmera/v1/domain/news_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { FeedbackService } from "@proto/ulmera/v1/feedback/service_pb";
import { hourMs } from "@/lib/durations";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { openSignedIn } from "./testing/app-page";
import { storePhoto } from "./testing/stored-file";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;

test.use({ locale: "en-GB", contextOptions: { reducedMotion: "reduce" } });
test.beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna_l" });
});
test.afterEach(() => service.stop());

const column = (page: Page) => page.getByRole("region", { name: "Ulmera" });
/**
 * Exact, so that a dialog whose name merely contains this one isn't taken for it.
 */
const dialog = (page: Page, name: string) => page.getByRole("dialog", { name, exact: true });

async function open(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await openSignedIn(page, service, anna);
  await expect(column(page)).toBeVisible();
  return page;
}

/** Texts that can't be read, controls without a name and the like. */
async function expectAccessible(page: Page): Promise<void> {
  // Examines dialogs alone, so one has to be open when this is called. Legacy mode keeps axe from
  // opening a blank page of its own to gather the results.
  const { violations } = await new AxeBuilder({ page })
    .setLegacyMode()
    .include('[role="dialog"]')
    .analyze();
  // Reduces each violation to its rule and the first element concerned, so a failed comparison
  // with the empty list tells what is wrong and where.
  expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
}

/**
 * The same body serves every post; the tests tell posts apart by title. Its third-level heading is
 * looked for later to show that the Markdown was rendered.
 */
const content = (title: string) => ({
  title,
  summary: "It hears keyboards, wind and kettles",
  bodyMd: "It learned from **forty hours** of kitchens.\n\n### What changed\n\n- Keys fade",
});

test("a new post is announced, read in one tab and no longer new in the other", async ({
  context,
}) => {
  // The photo is stored first, because the post refers to it by its file id.
  const cover = await storePhoto(service, anna, { width: 600, height: 300 }, "#1f4e5f");
  service.publishNews({
    en: content("Calls sound calmer"),
    pinned: true,
    coverFileId: cover.fileId,
  });
  const page = await open(context);
  const other = await context.newPage();
  // Another tab of the same context shares the sign-in, and the address opens the list directly.
  await other.goto(`${service.url}#/app?newsList`);
  const feed = dialog(other, "What's new");
  await expect(feed.getByRole("button", { name: /^Calls sound calmer/ })).toBeVisible();

  // The tab that was opened last is in front, so the first one is brought back before the
  // announcement is due there.
  await page.bringToFront();
  // The part after the slash chooses the category: the post's button has to open the form with
  // "Idea" pressed.
  const action = { kind: NewsActionKind.ROUTE, target: "feedback/idea" };
  // The label of the button exists in Russian alone. The page runs in English and still has to
  // show it, so a missing translation falls back to one that is there.
  service.publishNews({ en: content("Paper, a theme"), ru: { actionLabel: "Написать" }, action });
  const toast = page.getByRole("listitem").filter({ hasText: "New in Ulmera" });
  await expect(toast).toContainText("Paper, a theme — It hears keyboards, wind and kettles");
  await toast.getByRole("button", { name: "Read" }).click();
  const post = dialog(page, "Paper, a theme");
  await expect(post.getByRole("heading", { name: "What changed" })).toBeVisible();
  const heart = post.getByRole("button", { name: "❤️" });
  await heart.click();
  await expect(heart).toHaveAttribute("aria-pressed", "true");
  await expect(heart).toContainText("1");
  await expectAccessible(page);

  const rows = feed.getByRole("button", { name: /calmer|Paper/ });
  // The older post comes first because it is pinned.
  await expect(rows).toHaveText([/^Calls sound calmer/, /^Paper, a theme/]);
  // Two posts were new. The first tab has read one of them, so a single dot here shows that the
  // reading reached this tab too.
  await expect(feed.locator("[data-slot=unread-dot]")).toHaveCount(1);
  await feed.getByRole("button", { name: "Mark all read" }).click();
  await expect(feed.getByRole("button", { name: "Mark all read" })).toBeHidden();
  await expectAccessible(other);

  await page.reload();
  // The open post survives the reload, which means that it can be restored without the toast that
  // led to it.
  await expect(post).toBeVisible();
  await post.getByRole("button", { name: "Написать" }).click();
  await expect(post).toBeHidden();
  await expect(dialog(page, "Feedback").getByRole("button", { name: "Idea" })).toHaveAttribute(
    "aria-pressed",
    "true",
  );
});

test("a post of the list opens on a phone, where the controls are larger", async ({ context }) => {
  service.publishNews({ en: content("Paper, a theme") });
  const page = await open(context);
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(`${service.url}#/app?newsList`);
  await dialog(page, "What's new")
    .getByRole("button", { name: /^Paper/ })
    .click();
  await expect(dialog(page, "Paper, a theme")).toBeVisible();
});

test("feedback keeps what couldn't be sent, and goes with its screenshots", async ({ context }) => {
  // No category in the target this time, so the form keeps the one it starts with, which the
  // request at the end shows to be BUG.
  const action = { kind: NewsActionKind.ROUTE, target: "feedback" };
  service.publishNews({ en: { ...content("Write to us"), actionLabel: "Report" }, action });
  const page = await open(context);
  await page.goto(`${service.url}#/app?newsList`);
  // The first page below names it too.
  await dialog(page, "What's new")
    .getByRole("button", { name: /^Write to us/ })
    .click();
  await page.getByRole("button", { name: "Report" }).click();
  const form = dialog(page, "Feedback");
  const text = form.getByLabel("Message", { exact: true });
  await expect(text).toBeFocused();
  await text.fill("  Too short ");
  await page.keyboard.press("Control+Enter");
  await expect(form.getByText(/^Too short — please/)).toBeVisible();
  // The counter includes the spaces: two before, nine characters of text and one after make 12.
  await expect(form.getByText("12 / 4000")).toBeVisible();

  // A picture of the page itself serves as a real PNG, so no file is needed on disk.
  const image = { name: "a.png", mimeType: "image/png", buffer: await page.screenshot() };
  const chooser = form.locator("input[type=file]");
  // The same bytes are given twice under different types. The one declared as PDF is refused with
  // a message, and the other is still taken.
  await chooser.setInputFiles([image, { ...image, mimeType: "application/pdf" }]);
  await expect(form.getByText("Only images can be attached (PNG, JPG, etc.)")).toBeVisible();
  await chooser.setInputFiles([image, image, image, image]);
  // One image was attached already and four more are offered, but the form stops at three and
  // disables the button. Removing one afterwards leaves the two that the request must carry.
  await expect(form.getByRole("button", { name: "Remove screenshot" })).toHaveCount(3);
  await expect(form.getByRole("button", { name: "Add screenshots" })).toBeDisabled();
  await form.getByRole("button", { name: "Remove screenshot" }).first().click();
  await expectAccessible(page);

  await text.fill(" The calendar jumps back to today. ");
  // Just the next submission fails. The form has to keep text and screenshots, so pressing Send
  // again is enough.
  service.failNext(FeedbackService.method.submitFeedback);
  await page.keyboard.press("Control+Enter");
  await expect(form.getByText("Could not send. Please try again.")).toBeVisible();
  await form.getByRole("button", { name: "Send" }).click();
  await expect(page.getByText("Sent. Thanks for helping out!")).toBeVisible();
  await expect(form).toBeHidden();
  // Takes the last call, since the failed attempt may have been recorded before it.
  const sent = service.calls(FeedbackService.method.submitFeedback).at(-1)?.request;
  // The text arrives without its outer spaces. Two empty objects ask for exactly two attachments,
  // whatever they contain.
  expect(sent).toMatchObject({
    category: FeedbackCategory.BUG,
    text: "The calendar jumps back to today.",
    attachments: [{}, {}],
  });
});

test("a window without a frame lists the news, and a page that failed takes a report", async ({
  context,
}) => {
  // Installed before the page's own scripts run, so the app finds the bridge from its first moment
  // and takes itself for a frameless desktop window.
  await context.addInitScript(() => {
    globalThis.desktopBridge = {
      isDesktop: true,
      platform: "linux",
      frameless: true,
      // Every request to the bridge is answered with null, and subscribing gives back a function
      // that does nothing, so the app can unsubscribe as usual.
      invoke: async () => null,
      send() {},
      on: () => () => {},
    };
  });
  service.publishNews({ en: content("Calls sound calmer") });
  const page = await open(context);
  const news = page.getByRole("button", { name: "App news" });
  await expect(news).toHaveText("1");
  await news.click();
  // The first page lists it too.
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Calls sound calmer/ })
    .click();
  const post = dialog(page, "Calls sound calmer");
  await expect(post).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(post).toBeHidden();
  await expect(news).toHaveText("");

  // Else the page would reload for the part that is missing.
  await context.setOffline(true);
  // Changing the fragment by script asks for nothing from the network by itself; what fails is the
  // part of the app that the new address needs.
  await page.evaluate(() => {
    location.hash = "#/security";
  });
  const failed = page.getByRole("alert").filter({ hasText: "Try again" });
  await expect(failed).toBeVisible();
  // Back online before the report, as opening the form may need to load something too.
  await context.setOffline(false);
  await failed.getByRole("button", { name: "Report a problem" }).click();
  await expect(dialog(page, "Feedback")).toBeVisible();
});

/** Where it is noon now: "in an hour" is today there. */
function noonZone(): string {
  // The signs of the Etc zones are reversed: Etc/GMT-3 is three hours ahead of UTC. At 9 UTC the
  // difference is 3, which gives Etc/GMT-3 and noon. At 20 UTC it is -8, which gives Etc/GMT+8,
  // also noon. The values run from 12 down to -11, and a zone exists for each of them.
  const ahead = 12 - new Date().getUTCHours();
  return `Etc/GMT${ahead > 0 ? "-" : "+"}${Math.abs(ahead)}`;
}

test("a company finds today's meetings on its first page, beside the calendar or over it", async ({
  browser,
}) => {
  // The hook after the test stops whatever the variable holds then, so the first service has to be
  // stopped here before it is replaced. Anna belonged to it and is created anew as well.
  await service.stop();
  service = await startTestService({ edition: "b2b" });
  anna = await service.createUser({ name: "Anna", handle: "anna_l" });
  const group = { kind: ChatKind.GROUP, title: "Studio", handle: "our_studio" };
  const { chat } = await service.as(anna).chat.createChat(group);
  const plan = (title: string, inHours: number) =>
    service.as(anna).event.upsertEvent({
      chatId: chat?.id,
      title,
      startsAtMs: BigInt(Date.now() + inHours * hourMs),
      durationMin: 30,
      timezone: "UTC",
    });
  const { event } = await plan("Lamp test", 1);
  // Seen from the noon zone, meetings one and three hours ahead start before four in the
  // afternoon, so both count as today at whatever hour the test runs.
  await plan("Sound check", 3);
  await service.as(anna).event.setRsvp({ eventId: event?.id, status: RsvpStatus.GOING });
  const context = await browser.newContext({
    timezoneId: noonZone(),
    locale: "en-GB",
    reducedMotion: "reduce",
    viewport: { width: 1440, height: 900 },
  });
  const page = await open(context);
  const home = page.getByRole("region", { name: "Home" });
  const meetings = home.getByRole("region", { name: "Meetings" });
  // The start was set an hour ahead before the page opened, so slightly less is left by now and
  // the text counts minutes. The pattern also puts the nearer meeting first.
  await expect(meetings).toContainText(/Studio· in \d+ min.*Sound check/);
  await home.getByRole("button", { name: "Month", exact: true }).click();
  await home.getByRole("button", { name: /^\d\d:\d\d Lamp test$/ }).click();
  await expect(dialog(page, "Lamp test")).toContainText(/Studio.*1 going: Anna/);
  await page.keyboard.press("Escape");

  // At this width the calendar no longer stands beside the meetings; a button opens it as a
  // dialog.
  await page.setViewportSize({ width: 900, height: 900 });
  await home.getByRole("button", { name: "Calendar", exact: true }).click();
  const calendar = dialog(page, "Calendar");
  await calendar.getByRole("button", { name: "Day", exact: true }).click();
  await expect(calendar.getByRole("button", { name: /Lamp test/ })).toBeVisible();
  await expectAccessible(page);
  // What was chosen for a meeting that was given up doesn't come back with the next one.
  const repeat = dialog(page, "New event").getByRole("combobox", { name: "One-time" });
  for (const _ of ["given up", "the next one"]) {
    await calendar.getByRole("button", { name: "New meeting" }).first().click();
    // The field is found by the value it starts with. Had "Weekly" been kept from the first round,
    // no field named "One-time" would be there to click.
    await repeat.click();
    await page.getByRole("option", { name: "Weekly" }).click();
    await page.keyboard.press("Escape");
    await expect(dialog(page, "New event")).toHaveCount(0);
  }
  // Widening the window closes the calendar's dialog, and narrowing it again mustn't bring it
  // back.
  for (const width of [1440, 900]) {
    await page.setViewportSize({ width, height: 900 });
    await expect(calendar).toHaveCount(0);
  }
});

test("the first page leads to the chat where something is new", async ({ context }) => {
  const boris = await service.createUser({ name: "Boris", handle: "boris_k" });
  const group = { kind: ChatKind.GROUP, title: "Studio", handle: "our_studio" };
  const { chat } = await service.as(anna).chat.createChat(group);
  // The group is Anna's, so Boris joins before he writes.
  await service.as(boris).chat.joinChat({ chatId: chat?.id });
  await service.as(boris).timeline.sendMessage({
    target: { to: { case: "timelineId", value: chat?.timelineId as Uuid } },
    randomId: uuidFromString(randomUuid()),
    text: { text: "@anna_l, the lamps are ready" },
  });
  const page = await open(context);
  const home = page.getByRole("region", { name: "Home" });
  await expect(home.getByRole("button", { name: "New in 1 chat" })).toBeVisible();
  const chats = home.getByRole("region", { name: "Pick up where you left off" });
  await chats.getByRole("button", { name: /the lamps are ready/ }).click();
  await expect(page.getByRole("heading", { name: "Studio" })).toBeVisible();
  // Opening the chat has to take the place of the first page, not lie beside it.
  await expect(home).toBeHidden();
});
