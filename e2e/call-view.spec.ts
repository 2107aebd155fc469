/*
 * Drives the made-up call of a dev page and checks what its tiles, menus and small window do. Each
 * test names its people and view in the address through `openCall`, finds tiles by name and acts
 * by mouse, keyboard or touch. One service serves the page to all tests, while the call itself
 * lives in the page, where some tests read or change it through `madeUpCall`. `openCall` loads the
 * page anew, so no test builds on the one before.
 */
import { AxeBuilder } from "@axe-core/playwright";
import { expect, type Locator, type Page } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";
import { test } from "./testing/test";

let service: TestService;

test.beforeAll(async () => {
  service = await startTestService({ pages: "dev" });
});
test.afterAll(() => service.stop());

/** A call of people who don't exist; the page's own comment tells what can be said of them. */
async function openCall(page: Page, people: string, options = "", show = "view") {
  // One entry of `people` makes one person, and the order decides the names: Nora Lindt, Kira
  // Sato, Tomas Reed, Maya Cohen. A plus sign adds a trait, as in `camera+speaks`.
  const address = `dev/call.html?show=${show}&people=${people}${options}`;
  await page.goto(new URL(address, service.url).href);
  // Playwright accepts part of a name, so this finds her button even when her state is added to
  // it.
  await expect(page.getByRole("button", { name: "Nora Lindt" })).toBeAttached();
}

const tile = (page: Page, name: string): Locator =>
  page.locator("[data-slot=call-tile]").filter({ has: page.getByRole("button", { name }) });

const menuItem = (page: Page, name: string) => page.getByRole("menuitemcheckbox", { name });

test("a video runs on wherever its tile goes", async ({ page }) => {
  await openCall(page, "camera,camera,screen,camera");
  const video = tile(page, "Kira Sato").locator("video");
  // The mark sits on the element itself, so a video that was mounted anew would lack it too.
  await video.evaluate((element: HTMLVideoElement) => {
    element.dataset.mark = "same";
    // Another source, or the same one again, would begin anew.
    element.addEventListener("emptied", () => element.removeAttribute("data-mark"));
  });
  const place = async () => {
    // A tile measured while it still moves would add a width that belongs to no layout.
    await page.waitForTimeout(300);
    const box = await tile(page, "Kira Sato").boundingBox();
    return box && Math.round(box.width);
  };
  const inGrid = await place();
  const widths = new Set([inGrid]);
  const note = async () => widths.add(await place());

  await tile(page, "Kira Sato").dblclick();
  await note();
  await tile(page, "Kira Sato").dblclick();
  // Back in the grid the first width must return, so this one isn't added to the set.
  expect(await place()).toBe(inGrid);
  await page.getByRole("button", { name: "Layout" }).click();
  await menuItem(page, "Highlight streams").click();
  await page.keyboard.press("Escape");
  await note();
  await page.setViewportSize({ width: 390, height: 844 });
  await note();
  await page.evaluate(() => {
    const { room } = madeUpCall.call;
    room.leave(room.participants.get().at(-1) as (typeof room)["local"]);
  });
  // Grid, in full, highlighted and on a phone make four widths. With fewer, some step didn't
  // resize the tile, and the mark would prove less.
  expect(widths.size).toBe(4);

  await expect(video).toHaveAttribute("data-mark", "same");
  // A paused video would keep its mark, so its time has to move on as well.
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime);
  const before = await time();
  await expect.poll(time).toBeGreaterThan(before);
});

test("who speaks, who can't be heard and who shares is said, and every tile is reached", async ({
  page,
}) => {
  await openCall(page, "camera+owner,camera+speaks,muted+hand,screen");
  for (const name of [
    "Nora Lindt",
    "Kira Sato, speaking",
    "Tomas Reed, microphone off, hand raised",
    "Maya Cohen, shares the screen",
  ]) {
    // The names are exact: a missing or an extra word leaves nothing to focus, and the test times
    // out. The last one focused is Maya Cohen's, which the Enter below acts on.
    await page.getByRole("button", { name, exact: true }).focus();
  }
  // By keyboard a picture is shown in full, and the others come back.
  await page.keyboard.press("Enter");
  await expect(page.locator("[data-maximized]")).toHaveCount(1);
  const { violations } = await new AxeBuilder({ page }).include("#root").analyze();
  const grave = violations.filter(({ impact }) => impact === "serious" || impact === "critical");
  // Each entry pairs a rule with the first element that breaks it, so a failure tells where to
  // look.
  expect(grave.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
  await page.keyboard.press("Enter");
  await expect(page.locator("[data-maximized]")).toHaveCount(0);
});

test("a moderator takes rights and sends people out; who only seems gone keeps a place", async ({
  page,
}) => {
  await openCall(page, "camera+owner,camera,camera,camera+away");
  await expect(page.getByText("Reconnecting…")).toBeVisible();
  await tile(page, "Kira Sato").click({ button: "right" });
  await menuItem(page, "Can speak").click();
  await menuItem(page, "Can use the camera").click();
  // The menu stays open after a choice, so one right click serves for all of these entries.
  await expect(menuItem(page, "Can use the camera")).toHaveAttribute("aria-checked", "false");
  await expect(menuItem(page, "Can speak")).toHaveAttribute("aria-checked", "false");
  await expect(menuItem(page, "Can share their screen")).toHaveAttribute("aria-checked", "true");
  await page.getByRole("menuitem", { name: "Remove from call" }).click();
  // The menu's entry only asks; this button with the same words confirms.
  await page.getByRole("button", { name: "Remove from call" }).click();
  const roster = () =>
    page.evaluate(() => {
      const { world, callId } = madeUpCall.call;
      return world.tables.callParticipants.get(callId)?.length;
    });
  // Four people less Kira Sato: the one who is reconnecting still counts.
  await expect.poll(roster).toBe(3);
});

test("on a phone a tap brings the controls over a picture in full, and presses none", {
  tag: "@window",
}, async ({ browser }) => {
  // Touch is fixed when a context is made, so this test makes its own instead of taking the `page`
  // fixture.
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  });
  const page = await context.newPage();
  await openCall(page, "camera,camera,camera");
  const leave = page.getByRole("button", { name: "Leave call" });
  const { x = 0, y = 0 } = (await tile(page, "Kira Sato").boundingBox()) ?? {};
  // Sent at once: a busy machine would let too much time pass between two for a double tap.
  const tapOnce = () => page.touchscreen.tap(x + 40, y + 30);
  await Promise.all([tapOnce(), tapOnce()]);
  await expect(page.locator("[data-maximized]")).toHaveCount(1);
  // For Playwright a button at opacity 0 is still visible, so the computed style of the ground
  // around it is read.
  const isShown = () =>
    leave.evaluate((button) => {
      const ground = button.closest("[data-slot=call-controls]");
      return ground !== null && getComputedStyle(ground).opacity === "1";
    });
  await expect.poll(isShown).toBe(false);
  const place = await leave.boundingBox();
  if (!place) throw new Error("no button");
  // The faded button still has its box, so this tap lands right on it. It may only bring the
  // controls back: nobody has left yet.
  await page.touchscreen.tap(place.x + 20, place.y + 20);
  await expect.poll(isShown).toBe(true);
  expect(await page.evaluate(() => madeUpCall.left)).toBe(0);
  // Without the pause this tap and the one before could pass for a double tap.
  await page.waitForTimeout(400);
  await page.touchscreen.tap(place.x + 20, place.y + 20);
  await expect.poll(() => page.evaluate(() => madeUpCall.left)).toBe(1);
});

test("a small window goes where it is pulled, and that presses none of its buttons", async ({
  page,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await openCall(page, "camera", "", "small");
  await page.getByRole("button", { name: "Undock from sidebar" }).click();
  const dock = page.getByRole("button", { name: "Dock to sidebar" });
  const frame = page.locator("[data-above-dialogs]");
  const pull = async (from: Locator, x: number, y: number) => {
    const box = await from.boundingBox();
    if (!box) throw new Error("nothing to pull");
    const [startX, startY] = [box.x + box.width / 2, box.y + box.height / 2];
    await page.mouse.move(startX, startY);
    await page.mouse.down();
    // Moving in steps gives the page several moves between press and release, as a hand would.
    await page.mouse.move(startX + x, startY + y, { steps: 3 });
    await page.mouse.up();
    return frame.boundingBox();
  };
  // The window starts 24 pixels from the right and bottom edges: 1280 - 320 - 24 = 936 and 800 -
  // 180 - 24 = 596.
  expect(await frame.boundingBox()).toEqual({ x: 936, y: 596, width: 320, height: 180 });
  // Pulled by the dock button, the window moves and stays undocked. 596 - 900 would lie above the
  // page, so y stops at 0.
  expect(await pull(dock, -100, -900)).toEqual({ x: 836, y: 0, width: 320, height: 180 });
  // The right edge stays at 1156 while the left one goes from 836 to 676. The width grows to 480,
  // and the height follows at 16:9, though the mouse didn't move down.
  expect(await pull(frame.locator("[data-handle=bottom-left]"), -160, 0)).toEqual({
    x: 676,
    y: 0,
    width: 480,
    height: 270,
  });
  // The page is now narrower than the window's 480 pixels, so the window has to shrink to 390 and
  // start at 0.
  await page.setViewportSize({ width: 390, height: 844 });
  await expect.poll(() => frame.boundingBox()).toMatchObject({ x: 0, width: 390 });
  await dock.click();
  await expect(frame).toHaveCount(0);
});
