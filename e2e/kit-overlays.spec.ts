/*
 * Drives a page of overlays in a real browser: sheets, menus, dialogs, an emoji picker and toasts,
 * on a phone-sized and on a wide screen. One service is started for the whole file, and each test
 * opens the page in a browser context of its own through `openKit`, so history, focus and typed
 * text don't carry over. Elements are mostly found by role and accessible name, so a changed label
 * fails a test just as changed behaviour does. The closing loop turns each screen form into an
 * accessibility test that walks through a list of overlays.
 */
import AxeBuilder from "@axe-core/playwright";
import { type Browser, expect, type Locator, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import { test } from "./testing/test";

let service: TestService;

test.beforeAll(async () => {
  service = await startTestService({ pages: "dev" });
});
test.afterAll(() => service.stop());

/**
 * `hasTouch` is required for `tap()` and `touchscreen`, which throw in a context without it.
 */
const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

/**
 * `options` is spread last, so a caller can override the locale and the reduced motion as well as
 * add a screen size.
 */
async function openKit(browser: Browser, options = {}): Promise<Page> {
  // Without motion: the page's endless animations would slow every step down.
  const context = await browser.newContext({
    locale: "en-GB",
    reducedMotion: "reduce",
    ...options,
  });
  const page = await context.newPage();
  await page.goto(new URL("dev/kit.html", service.url).href);
  return page;
}

/**
 * Names match exactly because Playwright otherwise accepts any part of a name: "Create" would also
 * find "Create event". Passing a locator instead of the page limits the search to one overlay.
 */
const button = (page: Page | Locator, name: string) =>
  page.getByRole("button", { name, exact: true });

/** Rests a finger on the middle of an element, moves it and lifts it. */
async function touch(
  page: Page,
  target: Locator,
  move: { y?: number; x?: number; until?: () => Promise<void> },
) {
  // Measured once, before the finger goes down. The path is fixed from here on, even if the
  // element moves along with the finger.
  const box = await target.boundingBox();
  if (!box) throw new Error("nothing to touch");
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  // Playwright's own touchscreen can only tap, so holding and dragging go through the DevTools
  // protocol, which ties this helper to Chromium.
  const client = await page.context().newCDPSession(page);
  // `part` is the share of the whole move done so far: with `y: 100`, part 0.3 puts the finger 30
  // pixels below its start. A `touchEnd` must carry no touch points, so its `part` has no effect.
  const send = (type: "touchStart" | "touchMove" | "touchEnd", part: number) =>
    client.send("Input.dispatchTouchEvent", {
      type,
      touchPoints:
        type === "touchEnd" ? [] : [{ x: x + (move.x ?? 0) * part, y: y + (move.y ?? 0) * part }],
    });
  await send("touchStart", 0);
  // Ten steps make it a drag and not a jump: `y: 300` moves 30 pixels at a time. Without a
  // distance no move is sent at all, and the finger simply rests.
  if (move.x || move.y) for (let part = 1; part <= 10; part++) await send("touchMove", part / 10);
  // Awaited while the finger is still down, so a long press lasts exactly as long as the condition
  // needs.
  await move.until?.();
  await send("touchEnd", 1);
}

test("on a phone Back closes exactly the top layer", async ({ browser }) => {
  const page = await openKit(browser, phone);
  const address = page.url();
  await button(page, "New folder").tap();
  await button(page, "Menu in a dialog").tap();
  // The menu lies above the sheet that it was opened from: its rows can be pressed.
  await button(page, "Mark as read").tap();
  // The pressed row is expected to leave its menu open. This Back must take away the menu alone,
  // and the sheet's field has to be visible still.
  await page.goBack();
  await expect(button(page, "Mark as read")).toBeHidden();
  const name = page.getByRole("dialog", { name: "New folder" }).getByLabel("Name");
  await expect(name).toBeVisible();
  await button(page, "Menu in a dialog").tap();
  // This row closes the menu without Back. If the menu left its history entry behind, the next
  // `goBack` would use that up and the sheet would stay open.
  await button(page, "Archive").tap();
  await expect(button(page, "Archive")).toBeHidden();
  await expect(name).toBeVisible();
  await page.goBack();
  await expect(name).toBeHidden();
  expect(page.url()).toBe(address);
  // Same address and no state: the page stands on the history entry it began with, and no
  // overlay's entry is current.
  expect(await page.evaluate(() => history.state)).toBeNull();
});

test("a sheet that opens again while it still leaves isn't below its backdrop", async ({
  browser,
}) => {
  const page = await openKit(browser, phone);
  // Ten minutes for the panel's motion keep the first sheet leaving for the whole test, so the
  // second opening is sure to meet it.
  await page.evaluate(() => document.documentElement.style.setProperty("--dur-panel", "600s"));
  const sheet = page.getByRole("dialog", { name: "New folder" });
  await button(page, "New folder").tap();
  await sheet.press("Escape");
  await expect(page.locator("[data-slot=overlay-backdrop]")).toHaveCount(0);
  // A key press needs no free spot to hit, so it works even where the leaving sheet lies over the
  // button.
  await button(page, "New folder").press("Enter");
  // `tap()` first checks that the field itself would receive the touch, so a backdrop above the
  // sheet makes this line fail.
  await sheet.getByLabel("Name").tap();
});

test("a question asked from a menu gets focus and Back", async ({ browser }) => {
  const page = await openKit(browser, phone);
  await button(page, "Action menu").tap();
  await button(page, "Leave").tap();
  const question = page.getByRole("dialog", { name: "Leave chat?" });
  await expect(button(question, "Cancel")).toBeFocused();
  await page.goBack();
  await expect(question).toBeHidden();
  // Polled, because the browser may move through its history after the question has already been
  // hidden.
  await expect.poll(() => page.evaluate(() => history.state)).toBeNull();
  // The menu that asked is gone by now, so focus has to return to the button that opened the menu.
  await expect(button(page, "Action menu")).toBeFocused();
});

test("turning the phone keeps what was typed", async ({ browser }) => {
  const page = await openKit(browser, phone);
  await button(page, "Page").tap();
  const title = page.getByRole("dialog").getByLabel("Title");
  await title.fill("Night walk");
  // Width and height change places. The wide form names its button "Create event" and the narrow
  // one "Create", which shows that the layout really switched while the field kept its text.
  await page.setViewportSize({ width: 844, height: 390 });
  await expect(button(page, "Create event")).toBeVisible();
  await expect(title).toHaveValue("Night walk");
  await expect(title).toBeFocused();
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(title).toHaveValue("Night walk");
  // On the page the button stands in the header and still submits the form.
  await button(page, "Create").tap();
  await expect(page.getByText("Event created")).toBeVisible();
  await expect(title).toBeHidden();
});

test("lifting the finger that opened a menu presses nothing", async ({ browser }) => {
  const page = await openKit(browser, phone);
  const area = page.getByText("Action menu as context menu");
  await area.scrollIntoViewIfNeeded();
  const sheet = page.getByRole("dialog", { name: "Unpin" });
  await touch(page, area, { until: () => expect(sheet).toBeVisible() });
  // The check below would pass at once. The pause gives a late click from the lifted finger time
  // to press a row and close the sheet.
  await page.waitForTimeout(400);
  await expect(sheet).toBeVisible();
  await button(sheet, "Archive").tap();
  await expect(sheet).toBeHidden();
});

test("a sheet is pulled down from where nothing scrolls, or closed by its cross", async ({
  browser,
}) => {
  const page = await openKit(browser, phone);
  await button(page, "Emoji").tap();
  const sheet = page.getByRole("dialog", { name: "Emoji" });
  const list = sheet.getByRole("listbox");
  await list.evaluate((element) => {
    element.scrollTop = 300;
  });
  // The list starts at 300, so a pull of 100 should scroll it to about 200. The list takes this
  // gesture and the sheet must stay.
  await touch(page, list, { y: 100 });
  await expect.poll(() => list.evaluate((element) => element.scrollTop)).toBeLessThan(250);
  await expect(sheet).toBeVisible();
  await list.evaluate((element) => {
    element.scrollTop = 0;
  });
  await page.waitForTimeout(200);
  // Now the list is at its top and has nothing left to scroll, so the same kind of pull closes the
  // sheet.
  await touch(page, list, { y: 300 });
  await expect(sheet).toBeHidden();
  await button(page, "Emoji").tap();
  await button(sheet, "Close").tap();
  await expect(sheet).toBeHidden();
});

test("a question is answered by every way out", async ({ browser }) => {
  const page = await openKit(browser, phone);
  const answer = page.getByRole("status").filter({ hasText: /Yes|No/ });
  const dialog = page.getByRole("dialog", { name: "Delete message?" });
  // Yes and No alternate on purpose: the status still shows the previous answer when a round
  // begins, and two equal answers in a row could pass without a new one. The last way out taps
  // beside the dialog.
  for (const [leave, expected] of [
    [() => button(dialog, "Delete").tap(), "Yes"],
    [() => page.goBack(), "No"],
    [() => button(dialog, "Delete").tap(), "Yes"],
    [() => page.touchscreen.tap(200, 100), "No"],
  ] as const) {
    await button(page, "Confirm").tap();
    await expect(dialog).toBeVisible();
    await leave();
    await expect(answer).toHaveText(expected);
    await expect(dialog).toBeHidden();
  }
});

/** In a menu the focus moves a moment after the key. */
async function moveFocus(page: Page, key: string): Promise<void> {
  // A handle keeps the element itself, so the comparison below is by identity and not by text or
  // role.
  const focused = await page.evaluateHandle(() => document.activeElement);
  await page.keyboard.press(key);
  await page.waitForFunction((before) => document.activeElement !== before, focused);
}

test("the keyboard alone opens, uses and leaves every overlay", async ({ browser }) => {
  const page = await openKit(browser, { viewport: { width: 1280, height: 900 } });
  const opener = button(page, "Action menu");
  await opener.focus();
  await page.keyboard.press("Enter");
  await page.keyboard.press("ArrowDown");
  await expect(page.getByRole("menuitem", { name: "Mark as read" })).toBeFocused();
  // Free content is a stop on the way, and its control answers to the other arrow keys.
  const volume = page.getByRole("slider", { name: "Volume" }).last();
  // Each step waits for the focus to move, since presses sent in a burst could outrun it and end
  // on another row.
  for (let step = 0; step < 6; step++) await moveFocus(page, "ArrowDown");
  await expect(volume).toBeFocused();
  await page.keyboard.press("ArrowRight");
  await expect(volume).toHaveAttribute("aria-valuenow", "61");
  await page.keyboard.press("ArrowDown");
  await expect(page.getByRole("menuitem", { name: "Leave" })).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(opener).toBeFocused();

  await button(page, "New folder").focus();
  await page.keyboard.press("Enter");
  const dialog = page.getByRole("dialog", { name: "New folder" });
  await expect(dialog.getByLabel("Name")).toBeFocused();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("menu")).toBeVisible();
  // Each Escape may close one layer only: first the menu, then the dialog below it.
  await page.keyboard.press("Escape");
  await expect(page.getByRole("menu")).toBeHidden();
  await expect(dialog).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(dialog).toBeHidden();
  await expect(button(page, "New folder")).toBeFocused();
});

test("an emoji goes into the field that has the focus", async ({ browser }) => {
  const page = await openKit(browser, { viewport: { width: 1280, height: 900 } });
  await button(page, "Emoji").click();
  const search = page.getByRole("combobox", { name: "Search emoji" });
  await search.fill("pizza");
  await page.getByRole("option", { name: "🍕" }).click();
  // Picking with the mouse must not take the focus out of the search field, where the next word is
  // typed.
  await expect(search).toBeFocused();
  await search.fill("jigsaw");
  await search.press("ArrowDown");
  await search.press("Enter");
  await expect(page.getByLabel("Message", { exact: true })).toHaveValue("🍕🧩");
  await search.press("Escape");
  await expect(search).toBeHidden();
});

test("three toasts show, and pressing one leaves the dialog open", async ({ browser }) => {
  const page = await openKit(browser, { viewport: { width: 1280, height: 900 } });
  await button(page, "Four toasts").click();
  // Toasts stay while the mouse rests on them.
  await page.getByText("Chat moved to the hidden archive").hover();
  await expect(page.getByText("Action failed, try again")).toBeVisible();
  await expect(page.locator('[data-sonner-toast][data-visible="true"]')).toHaveCount(3);
  // Opened by key so that the mouse stays on the toasts and keeps them from leaving.
  await button(page, "New folder").press("Enter");
  // The toast lies outside the dialog, yet pressing it must not count as a press outside that
  // closes the dialog.
  await button(page, "Show archive").click();
  await expect(page.getByText("Chat moved to the hidden archive")).toBeHidden();
  await expect(page.getByRole("dialog", { name: "New folder" })).toBeVisible();
});

for (const [form, options] of [
  ["wide", { viewport: { width: 1280, height: 900 } }],
  ["phone", phone],
] as const) {
  test(`assistive technology can use every ${form} overlay`, async ({ browser }) => {
    const page = await openKit(browser, options);
    for (const name of [
      "Action menu",
      "Dropdown",
      "Status",
      "Emoji",
      "New folder",
      "Page",
      "Alert dialog",
      "Confirm",
    ]) {
      await button(page, name).click();
      // `role$="dialog"` matches both `dialog` and `alertdialog`. The visibility check accepts a
      // single match only, so a second open overlay fails here.
      const overlay = page.locator('[data-state="open"]:is([role$="dialog"], [role="menu"])');
      await expect(overlay).toBeVisible();
      const { violations } = await new AxeBuilder({ page })
        .setLegacyMode() // the page has no frames, and this way takes a quarter of the time
        .include('[data-state="open"]')
        .analyze();
      // `impact` can be null, hence the fallback. Minor and moderate findings are let through.
      const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ""));
      expect(serious.map(({ id, nodes }) => [name, id, nodes[0]?.html])).toEqual([]);
      // The next round needs this one closed, or its button could be covered.
      await page.keyboard.press("Escape");
      await expect(overlay).toBeHidden();
    }
  });
}
