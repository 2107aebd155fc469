/*
 * Checks that the layout doesn't jump or flash while chats, panels and dialogs open, close or
 * load. Ordinary assertions see only the state at the moment they look, so the tests plant a
 * recorder in the page, a loop over animation frames or an event listener, then act and read what
 * it collected. The recorder has to be in place before the action it watches, and it ends when the
 * document is reloaded. Every test gets a service of its own with Anna, Boris and their chat,
 * because some of them pin messages or delete the chat.
 */
import { expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { TestService, TestUser } from "../service/testing";
import {
  chatButton,
  desktop,
  messageOf,
  openChatAs,
  openSignedIn,
  phone,
} from "./testing/app-page";
import { meetInHikes, send } from "./testing/hikes";
import { test } from "./testing/test";

/* What moves, moves once. */

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;
let timelineId: Uuid;

test.use({ ...desktop, locale: "en-GB" });
test.beforeEach(async () => {
  ({ service, anna, boris, chatId, timelineId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/**
 * Notes from now on where an element stands or how large it is, whenever that changes while something
 * else, or itself, is seen.
 */
async function watchBox(
  page: Page,
  selector: string,
  side: "x" | "width" | "height",
  whileSeen = selector,
) {
  // The handle points to the live array in the page. The returned function copies it at the moment
  // of each call, so it can be called repeatedly while recording goes on.
  const seen = await page.evaluateHandle(
    ([watched, which, other]) => {
      const values: number[] = [];
      const look = () => {
        const value = document.querySelector(watched)?.getBoundingClientRect()[which];
        const isSeen = document.querySelector(other)?.checkVisibility({ visibilityProperty: true });
        // Only changes are kept: 300, 300, 280, 300 becomes 300, 280, 300. While the element is
        // missing or `other` is hidden, nothing is noted.
        if (isSeen && value !== undefined && value !== values.at(-1)) values.push(value);
        requestAnimationFrame(look);
      };
      look();
      return values;
    },
    [selector, side, whileSeen] as const,
  );
  return () => seen.jsonValue();
}

test("the steps of a new chat slide in without pushing the column aside", async ({ page }) => {
  await openSignedIn(page, service, anna);
  const pushed = await page.evaluateHandle(() => {
    const names: string[] = [];
    const note = ({ target }: Event) => {
      // A browser that focuses a field still outside the view may scroll its container sideways to
      // show it. That is the push this test looks for.
      if (target instanceof Element && target.scrollLeft > 0) names.push(target.className);
    };
    // Scroll events of elements don't bubble, so the listener has to sit in the capture phase to
    // hear them all from the document.
    document.addEventListener("scroll", note, true);
    return names;
  });
  await page.getByRole("button", { name: "New chat" }).click();
  await expect(page.getByRole("combobox")).toBeFocused();
  await page.getByRole("option", { name: "New Group" }).click();
  // Whoever writes before the next step has come loses no letter.
  await page.keyboard.type("Bo");
  const step = page.getByRole("region", { name: "New Group" });
  await expect(step.getByRole("combobox")).toHaveValue("Bo");
  expect(await pushed.jsonValue()).toEqual([]);
});

test("the first page stands where it stays from its first moment", async ({ page }) => {
  await openSignedIn(page, service, anna);
  const places = await watchBox(page, "main h2", "x");
  await page.getByRole("button", { name: /^Saved Messages/ }).click();
  await expect(page.getByTestId("composer-input")).toBeVisible();
  await page.getByRole("button", { name: "Home" }).click();
  await expect(page.getByText("No one is online right now")).toBeVisible();
  // One single position over both visits. A heading that was never seen would give a size of 0 and
  // fail too.
  expect(new Set(await places()).size).toBe(1);
});

test("whoever returns to the first page finds it standing", async ({ page }) => {
  await openSignedIn(page, service, anna);
  const cards = page.locator("main [id^=home-]:not([inert])");
  await expect(cards.first()).toBeVisible();
  await page.getByRole("button", { name: /^Saved Messages/ }).click();
  await expect(page.getByTestId("composer-input")).toBeVisible();
  const faded = await page.evaluateHandle(() => {
    const names: string[] = [];
    document.addEventListener("transitionrun", ({ target, propertyName }) => {
      const card = target instanceof Element && target.closest("main [id^=home-]");
      // Only a transition on the card's own first child counts. `transitionrun` fires as soon as a
      // transition is created, even before its delay has passed.
      if (card && target === card.firstElementChild) names.push(`${card.id} ${propertyName}`);
    });
    return names;
  });
  await page.getByRole("button", { name: "Home" }).click();
  await expect(cards.first()).toBeVisible();
  expect(await faded.jsonValue()).toEqual([]);
});

test("messages take their place beside the panel at once, and the whole one when it closes", async ({
  page,
}) => {
  await openSignedIn(page, service, anna);
  await chatButton(page, "Hikes").click();
  await expect(page.locator("[data-message-list]")).toBeVisible();
  const widths = await watchBox(page, "[data-message-list]", "width");
  const info = page.getByRole("button", { name: "Open info & settings" }).last();
  await info.click();
  await expect(page.getByRole("complementary").getByText("2 members")).toBeVisible();
  await info.click();
  await expect(page.getByRole("complementary")).toHaveCount(0);
  // The first two widths are taken from the record itself, so the test fixes no pixels. A width
  // that was animated would add values in between, such as 900, 800, 700, and the comparison below
  // would fail.
  const [whole, beside] = await widths();
  expect(await widths()).toEqual([whole, beside, whole]);
});

test("what is pinned in a chat stands there with its messages", async ({ page }) => {
  const msgId = await send(service, anna, timelineId, { text: { text: "We meet at nine" } });
  await service.as(anna).timeline.setPin({ timelineId, msgId, pinned: true });
  await openSignedIn(page, service, anna);
  await chatButton(page, "Hikes").hover();
  const answered = () => service.calls(TimelineService.method.listPinned).length;
  // Hovering alone has to ask for the pinned messages, so the answer can be there before the
  // click.
  await expect.poll(answered).toBeGreaterThan(0);
  const header = "main section > div:first-child";
  const heights = await watchBox(page, header, "height", "[data-mlrow]");
  await chatButton(page, "Hikes").click();
  await expect(messageOf(page, msgId)).toBeVisible();
  await expect(page.getByText("Pinned message")).toBeVisible();
  // The header's height is noted only while a message row is seen. A pinned bar that came later
  // than the messages would add a second height.
  expect(await heights()).toHaveLength(1);
});

test("a chat that is deleted while a phone shows it slides away as it stood", async ({
  browser,
}) => {
  let msgId = 0n;
  // More than fits: it has to stay where it was scrolled to.
  for (let line = 1; line <= 30; line++) {
    msgId = await send(service, boris, timelineId, { text: { text: `Line ${line}` } });
  }
  const page = await openChatAs(browser, service, boris, "Hikes", phone);
  await expect(messageOf(page, msgId)).toBeInViewport();
  const places = await page.evaluateHandle((id) => {
    const seen: (number | null)[] = [];
    const look = () => {
      // Without a `main` the position counts as 0, not as away. A chat removed outright instead of
      // sliding off therefore adds a null place, and the test fails.
      const { x = 0 } = document.querySelector("main")?.getBoundingClientRect() ?? {};
      // Nobody sees its last pixels go.
      const isAway = x > innerWidth - 4;
      const message = document.querySelector(`[data-middle-message-id="${id}"]`);
      const place = message?.getBoundingClientRect().y ?? null;
      if (!isAway && place !== seen.at(-1)) seen.push(place);
      requestAnimationFrame(look);
    };
    look();
    return seen;
  }, String(msgId));
  await service.as(anna).chat.deleteChat({ chatId });
  await expect(page.locator("main")).not.toBeInViewport();
  // Exactly one height on the screen, and no null: the message neither moved nor disappeared
  // before the chat was out of sight.
  expect(await places.jsonValue()).toEqual([expect.any(Number)]);
});

test("a phone that was at the list begins there, without the first page over it", async ({
  browser,
}) => {
  const context = await browser.newContext({ ...phone, locale: "en-GB" });
  const page = await context.newPage();
  // An init script runs before the page's own scripts, so the very first frames are watched as
  // well.
  await page.addInitScript(() => {
    const look = () => {
      const isCovered = document.elementFromPoint(innerWidth / 2, 200)?.closest("main");
      // The mark stays on the root element after the cover has gone, so a single covered frame is
      // enough to fail. `wasCovered` appears as the attribute `data-was-covered`.
      if (isCovered) document.documentElement.dataset.wasCovered = "";
      requestAnimationFrame(look);
    };
    look();
  });
  await openSignedIn(page, service, anna, `${service.url}#/chats`);
  // A trial click presses nothing but waits until the row could really be hit, which shows that
  // the list lies open.
  await chatButton(page, "Hikes").click({ trial: true });
  await expect(page.locator("html")).not.toHaveAttribute("data-was-covered");
});

test("a phone shows the chosen page of the settings, and no other one first", async ({
  browser,
}) => {
  const page = await openChatAs(browser, service, anna, "Hikes", phone);
  await page.getByRole("button", { name: "Back" }).click();
  const column = page.getByRole("region", { name: "Ulmera" });
  await column.getByRole("button", { name: "Settings" }).click();
  const dialog = page.getByRole("dialog");
  const texts = await dialog.evaluateHandle((element) => {
    const seen: string[] = [];
    const look = () => {
      // The whole text is kept for each frame, repeats included, so even a page shown for one
      // frame leaves its words behind.
      seen.push(element.textContent ?? "");
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  await dialog.getByRole("button", { name: "Notifications" }).click();
  await expect(dialog.getByText("Push notifications")).toBeVisible();
  expect((await texts.jsonValue()).join()).not.toContain("Match system");
});
