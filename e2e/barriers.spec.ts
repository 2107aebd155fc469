/*
 * Runs expectNoBarriers over a chat, its side panel and its management dialog on two screen sizes,
 * then follows the keyboard focus through things that open and close. The hook before each test
 * sets the shared variables, which the helpers read. Content is put in through the service before
 * a page opens, so it is there when the page loads. Before each scan an assertion waits for the
 * part in question, since a scan judges only what is already drawn.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { uuidFromString } from "../src/schema/ids";
import { desktop, openChatAs, phone } from "./testing/app-page";
import { expectNoBarriers } from "./testing/barriers";
import { createGroup, meetInHikes, send } from "./testing/hikes";
import { storePhoto } from "./testing/stored-file";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;
let timelineId: Uuid;

test.beforeEach(async () => {
  ({ service, anna, boris, chatId, timelineId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const panel = (page: Page) => page.getByRole("complementary");
/**
 * The options are spread last, so a caller can override the reduced motion as well as set the
 * screen and colours.
 */
const open = (browser: Browser, options: object) =>
  openChatAs(browser, service, anna, "Hikes", { reducedMotion: "reduce", ...options });

/** Something of every kind, from somebody with a role whose colour is hard to read. */
async function fillChat(): Promise<void> {
  const { chat } = service.as(anna);
  const { role } = await chat.upsertRole({ chatId, name: "Cook", color: 11 });
  const roleIds = role?.id ? [role.id] : [];
  await chat.assignRoles({ chatId, userId: uuidFromString(boris.id), roleIds });
  const options = [{ text: "Forest" }, { text: "Sea" }];
  const item = { text: { text: "Tea" } };
  // The photo is stored first, because the message below refers to it.
  const photo = await storePhoto(service, boris, { width: 300, height: 200 }, "teal");
  const contents = [
    { text: { text: "Who comes, @anna_l? https://hikes.example" } },
    { files: [photo], text: { text: "The way" } },
    { poll: { question: { text: "Where to?" }, options, publicVoters: true } },
    { todo: { title: { text: "To bring" }, items: [item.text] } },
  ];
  // Sent one after the other, so the to-do list is surely the last message; the test waits for its
  // title in the last article.
  for (const content of contents) await send(service, boris, timelineId, content);
}

// Light colours leave the least contrast.
for (const [place, options] of Object.entries({ "a wide window": desktop, "a phone": phone })) {
  // Defined once for each screen; the place in the title keeps the two names apart, which
  // Playwright demands within a file.
  test(`nobody is kept out of a chat and what belongs to it: ${place}`, async ({ browser }) => {
    await fillChat();
    const page = await open(browser, { colorScheme: "light", ...options });
    // Local storage belongs to the page's origin, so it can be written only once the page is open.
    // The reload lets the app start with the value.
    await page.evaluate(() => localStorage.setItem("ulmera-theme", "light"));
    await page.reload();
    await expect(page.getByRole("article").last()).toContainText("To bring");
    await expectNoBarriers(page, "body");

    await page.getByRole("heading", { name: "Hikes" }).click();
    // Waits for the role's name, so that its hard colour is on the page when the scan runs.
    await expect(panel(page).getByRole("button", { name: /^Boris/ })).toContainText("Cook");
    await expectNoBarriers(page, "body");
    await button(page, "Manage").click();
    await expect(page.getByRole("dialog").getByRole("button", { name: "Roles" })).toBeVisible();
    await expectNoBarriers(page, "body");
  });
}

test("the keyboard goes into what it opens, and on from where it was", async ({ browser }) => {
  // Sea is made before Forest, and the list checked below shows the newer one on top.
  for (const title of ["Sea", "Forest"]) {
    await createGroup(service, [anna, boris], title, `to_the_${title.toLowerCase()}`);
  }
  const page = await open(browser, desktop);
  const bell = button(page, "Notifications");
  await bell.press("Enter");
  const centre = page.getByRole("region", { name: "Notifications", exact: true });
  await expect(centre).toBeFocused();
  await page.keyboard.press("Escape");
  // Closing must hand the focus back to the button that opened the region.
  await expect(bell).toBeFocused();

  const info = button(page, "Open info & settings").last();
  await info.press("Enter");
  await expect(panel(page).getByRole("heading", { name: "Info" })).toBeFocused();
  // Moves the focus off the heading first, so Escape is pressed from further on and must still
  // lead back to the button.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  await expect(info).toBeFocused();

  // A chat goes out of the list, and its neighbour is next.
  const row = (title: string) =>
    page.locator("[data-left-peer-key]", { hasText: title }).getByRole("button").first();
  // An array here checks the number of rows and their order as well as their texts, which fixes
  // who Forest's neighbour is.
  await expect(page.locator("[data-left-peer-key]")).toHaveText([
    /Forest/,
    /Sea/,
    /Hikes/,
    /Saved/,
  ]);
  // Shift+F10 is the keyboard's way to a context menu.
  await row("Forest").press("Shift+F10");
  await page.getByRole("menuitem", { name: "Archive" }).press("Enter");
  await expect(row("Sea")).toBeFocused();
});
