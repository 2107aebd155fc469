/*
 * Plans meetings in a group chat and checks what its members see of them in other time zones,
 * after changes by somebody else, and after a time offline or outside the chat. Some events are
 * made through the page, others by calling the service directly, which stands in for another
 * device; either way the result is read from the open pages. The service is started anew for each
 * test and its users meet in one chat that Anna owns. Several steps wait for something to appear
 * or vanish first, because the next one would otherwise act on an older state.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { dayMs } from "@/lib/durations";
import type { TestService, TestUser } from "../service/testing";
import { uuidToString } from "../src/schema/ids";
import { chatStream } from "../src/wire/ids";
import { chatButton, desktop, openChatAs } from "./testing/app-page";
import { meetInHikes } from "./testing/hikes";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;

test.beforeEach(async () => {
  ({ service, anna, boris, chatId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/**
 * The zone is set for the whole browser context, so two people in one test can have different ones
 * on the same machine.
 */
const open = (browser: Browser, user: TestUser, timezoneId: string) =>
  openChatAs(browser, service, user, "Hikes", { ...desktop, timezoneId });

/**
 * Names are matched exactly because Playwright otherwise accepts a part of them: "min" would also
 * find the box "Time, minute".
 */
const choose = async (page: Page, field: string, option: string) => {
  await page.getByRole("combobox", { name: field, exact: true }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
};

test("people in two time zones plan, answer, change and delete a meeting", async ({ browser }) => {
  const [page, other] = await Promise.all([
    open(browser, anna, "Europe/Berlin"),
    open(browser, boris, "Asia/Kolkata"),
  ]);
  const messages = (of: Page) => of.locator("[data-message-list]");

  await page.getByRole("button", { name: "Attach" }).click();
  await page.getByRole("menuitem", { name: "Event", exact: true }).click();
  // The 15th of next month is always ahead, whatever day the test runs on.
  await page.getByRole("button", { name: "Go to the Next Month" }).click();
  // The month before leaves with an animation.
  await expect(page.getByRole("grid")).toHaveCount(1);
  // On a phone that lies on its side the days once made room for all the rest.
  await page.setViewportSize({ width: 844, height: 390 });
  // The comma and the spaces keep the pattern to the number of a day. While two months were on the
  // page there could be two such buttons, which is why the grids are counted first.
  await page.getByRole("button", { name: /, 15 / }).click();
  await page.setViewportSize(desktop.viewport);
  await choose(page, "Time, hour", "20");
  await choose(page, "Time, minute", "15");
  await choose(page, "One-time", "Weekly");
  // The button repeats the chosen day and time, so finding it by this name also checks that the
  // three choices were taken. Without a title it only brings up the alert.
  await page.getByRole("button", { name: /^Create — 15 .* 20:15$/ }).click();
  await expect(page.getByRole("alert")).toHaveText("Enter an event title");
  await page.getByRole("textbox", { name: "Event title" }).fill("  Night   walk ");
  await page.getByRole("button", { name: /^Create/ }).click();

  await expect(messages(page)).toContainText("20:15–21:15");
  const card = messages(other).getByRole("button", { name: /Night walk/ });
  // 20:15 in Berlin is 18:15 UTC in summer and 19:15 in winter. Kolkata is five and a half hours
  // ahead of UTC all year, which makes 23:45 or 00:45, depending on the month the test runs in.
  await expect(card).toContainText(/00:45–01:45|23:45–00:45/);

  await messages(other).getByRole("radio", { name: "Yes" }).click();
  // Only Boris has answered; whoever plans an event isn't counted as going by that alone.
  await expect(messages(page)).toContainText("1 going");

  await messages(page)
    .getByRole("button", { name: /Night walk/ })
    .click();
  const details = page.getByRole("dialog", { name: "Night walk" });
  await expect(details).toContainText("1 going: Boris");
  await details.getByRole("button", { name: "Edit event" }).click();
  await page.getByRole("textbox", { name: "Event title" }).fill("Moon walk");
  await page.getByRole("button", { name: /^Save/ }).click();
  await expect(messages(other)).toContainText("Moon walk");

  await page.getByRole("button", { name: "Delete event" }).click();
  // Has to be exact, or the button "Delete event" would match too.
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(messages(other).getByRole("radio")).toHaveCount(0);
  // The answers go with the event, but its first title can still be read in the chat, although it
  // was called "Moon walk" by then.
  await expect(messages(other)).toContainText("Night walk");
});

test("a weekly meeting keeps the hour of whoever set it, where clocks change on other days", async ({
  browser,
}) => {
  // New York has changed its clocks by then, Berlin hasn't.
  const spring = Date.UTC(new Date().getFullYear() + 1, 2, 15, 12);
  // Moves the service to noon UTC on 15 March of next year. The pages have clocks of their own,
  // which openInSpring sets.
  service.clock.advance(spring - Date.now());
  // The series starts on 2 March, before either city changes its clocks. setUTCDate returns
  // milliseconds, not a date.
  const firstTime = new Date(spring).setUTCDate(2);
  // 14:30 UTC on 2 March is 09:30 in New York. Without an id this makes a new event; with one it
  // changes that event.
  const planInNewYork = (minutes: number, eventId?: Uuid) =>
    service.as(anna).event.upsertEvent({
      eventId,
      chatId,
      title: "Nigth walk",
      startsAtMs: BigInt(new Date(firstTime).setUTCHours(14, minutes)),
      durationMin: 60,
      rrule: "FREQ=WEEKLY",
      timezone: "America/New_York",
    });
  const { event } = await planInNewYork(30);
  const openInSpring = async (user: TestUser, timezoneId: string) => {
    const page = await open(browser, user, timezoneId);
    // The page has signed in by its ordinary clock; the reload after this lets it start again with
    // the time of spring.
    await page.clock.install({ time: spring });
    await page.reload();
    return page;
  };
  const [page, other] = await Promise.all([
    openInSpring(anna, "Europe/Berlin"),
    openInSpring(boris, "America/New_York"),
  ]);
  const cardOf = (of: Page) =>
    of.locator("[data-message-list]").getByRole("button", { name: /walk/ });
  // The series falls on 2, 9 and 16 March, so this is the first meeting after "now". New York
  // keeps 09:30, which is 13:30 UTC after its change, and thus 14:30 in Berlin instead of the
  // 15:30 of 2 March.
  await expect(cardOf(other)).toContainText("16 Mar · 09:30–10:30");
  await expect(cardOf(page)).toContainText("16 Mar · 14:30–15:30");

  await cardOf(page).click();
  await page.getByRole("button", { name: "Edit event" }).click();
  await page.getByRole("textbox", { name: "Event title" }).fill("Night walk");
  // Somebody else sets another time before the correction is saved.
  await planInNewYork(45, event?.id);
  // The form takes over the new time, as only the title was touched: 14:45 UTC is 15:45 in Berlin
  // on the first day of the series.
  await page.getByRole("button", { name: /^Save — 2 March at 15:45/ }).click();
  await expect(cardOf(other)).toContainText("Night walk");
  await other.reload();
  // Saving from Berlin must not move the series to Berlin's zone. Kept at 15:45 there, it would
  // show as 10:45 in New York on this day.
  await expect(cardOf(other)).toContainText("16 Mar · 09:45–10:45");

  await page.getByRole("button", { name: "Edit event" }).click();
  await page.getByRole("button", { name: /, 17 / }).click();
  await choose(page, "Time, hour", "18");
  await page.getByRole("button", { name: /^Save/ }).click();
  // Only the day and the hour were chosen, so the 45 minutes stay. 18:45 in Berlin is 17:45 UTC,
  // which is 13:45 in New York.
  await expect(cardOf(other)).toContainText("13:45–14:45");
  await expect(page.getByRole("dialog", { name: "Night walk" })).toContainText("18:45–19:45");
});

test("an event that was looked at in the settings is changed as it is by then", async ({
  browser,
}) => {
  const startsAtMs = BigInt(Date.now() + dayMs);
  const plan = (title: string, eventId?: Uuid) =>
    service.as(anna).event.upsertEvent({ eventId, chatId, title, startsAtMs, durationMin: 60 });
  const { event } = await plan("Nigth walk");
  const page = await open(browser, anna, "Europe/Berlin");
  await page.getByRole("button", { name: "Chat actions" }).click();
  await page.getByRole("menuitem", { name: /settings|manage/i }).click();
  await page.getByRole("navigation").getByRole("button", { name: "Events", exact: true }).click();
  const edit = page.getByRole("button", { name: "Edit event" });
  await edit.click();
  // This choice is given up when the dialog is closed, and must not come back with the next edit.
  await choose(page, "min", "120 min");
  const dialog = page.getByRole("dialog", { name: "Edit event" });
  await dialog.getByRole("button", { name: "Close" }).click();
  await expect(dialog).toHaveCount(0);
  await plan("Night walk", event?.id);
  // Waits until the page knows the new title; opened sooner, the form could rightly still show the
  // old one.
  await expect(page.getByRole("dialog").getByText("Night walk")).toBeVisible();
  await edit.click();
  await expect(page.getByRole("textbox", { name: "Event title" })).toHaveValue("Night walk");
  await page.getByRole("button", { name: /^Save/ }).click();
  // The form closes once it has saved, so the service is asked only after that.
  await expect(page.getByRole("textbox", { name: "Event title" })).toHaveCount(0);
  const { events } = await service.as(anna).event.listChatEvents({ chatId });
  // The length is still 60, not the abandoned 120. The list must also hold exactly one event, so
  // saving made no second one.
  expect(events).toMatchObject([{ title: "Night walk", durationMin: 60 }]);
});

test("an event has an address, and stands under the chat's header and among its events", async ({
  browser,
}) => {
  const plan = (title: string, inDays: number, rrule?: string) =>
    service.as(anna).event.upsertEvent({
      chatId,
      title,
      startsAtMs: BigInt(Date.now() + inDays * dayMs),
      durationMin: 60,
      rrule,
      timezone: "UTC",
    });
  await plan("Night walk", 1);
  // Beyond what is loaded for all chats.
  const { event } = await plan("Spring walk", 60, "FREQ=WEEKLY");
  const page = await open(browser, boris, "UTC");
  const place = page.url();
  await page.goto(`${place}?event=${uuidToString(event?.id)}`);
  await page.reload();
  const details = page.getByRole("dialog", { name: "Spring walk" });
  await expect(details).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(details).toBeHidden();
  // Closing the dialog also takes the event out of the address, or the next reload would open it
  // again.
  await expect(page).toHaveURL(place);

  await page
    .locator("[data-slot=header-strip]")
    .getByRole("button", { name: /Night walk/ })
    .click();
  const panel = page.getByRole("complementary");
  await expect(panel.getByRole("tab", { name: "Events" })).toHaveAttribute("aria-selected", "true");
  // Those above the tabs stay, or the tabs would move away from the pointer.
  const listed = panel.getByRole("button", { name: /walk/ });
  // A list of patterns asks for exactly three buttons in this order, so the second "Night walk" is
  // required and not just tolerated.
  await expect(listed).toHaveText([/^Night/, /^Spring/, /^Night/]);
  await panel.getByRole("button", { name: "Going" }).last().click();
  await expect(panel).toContainText("1 going");
  await panel.getByRole("searchbox", { name: "Find an event" }).fill("nothing like it");
  await expect(panel.getByText("Nothing found")).toHaveCount(2);
});

test("whoever missed what was planned and answered finds it as it is now", async ({ browser }) => {
  const plan = async (title: string, eventId?: Uuid) => {
    const startsAtMs = BigInt(Date.now() + dayMs);
    const request = { chatId, eventId, title, startsAtMs, durationMin: 60, timezone: "UTC" };
    return (await service.as(anna).event.upsertEvent(request)).event?.id;
  };
  // Reads eventId when it is called, so it may stand above that constant, but calling it before
  // the plan is made would throw.
  const answer = (status: RsvpStatus) => service.as(anna).event.setRsvp({ eventId, status });
  const eventId = await plan("Night walk");
  const page = await open(browser, boris, "Europe/Berlin");
  const messages = page.locator("[data-message-list]");
  await expect(messages.getByRole("radio", { name: "Yes" })).toBeVisible();

  // The line breaks for so long that the service has forgotten what it had to tell.
  service.refuseSockets(true);
  // Refused first and dropped second; the other way round the page could connect again in between.
  service.dropSockets();
  await plan("Moon walk", eventId);
  await answer(RsvpStatus.GOING);
  // With the log cut, the missed changes can't be replayed one by one, and the page has to fetch
  // the present state. This must happen before sockets are let in again.
  service.trimLog(chatStream(uuidToString(chatId) ?? ""));
  service.refuseSockets(false);
  await expect(messages).toContainText("Moon walk");
  await expect(messages).toContainText("1 going");

  await service.as(boris).chat.leaveChat({ chatId });
  // The page must have dropped the chat before the title changes, so that the change reaches it
  // only by joining again.
  await expect(chatButton(page, "Hikes")).toHaveCount(0);
  await plan("Sun walk", eventId);
  await service.as(boris).chat.joinChat({ chatId });
  await chatButton(page, "Hikes").click();
  await expect(messages).toContainText("Sun walk");
  await expect(messages).toContainText("1 going");
});
