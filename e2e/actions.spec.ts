/*
 * Drives the chat in a real browser against a test service: message menus, reactions, keyboard
 * focus, dragging, copying, albums, uploads and round video. Before each test a new service with
 * Anna, Boris and a shared chat replaces the module's variables, and it is stopped afterwards.
 * Most messages are written straight through the service, and the pages then have to show them.
 * Several tests open a page for each person, to see what one does appear at the other.
 */
import { readFile } from "node:fs/promises";
import { expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import sharp from "sharp";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { chatButton, messageOf, openChatAs, phone } from "./testing/app-page";
import { type Content, meetInHikes, send } from "./testing/hikes";
import { storeFile, storePhoto } from "./testing/stored-file";
import { test } from "./testing/test";

/**
 * Filled anew before each test, so helpers must read them when called and not keep them from one
 * test to the next.
 */
let service: TestService;
let anna: TestUser;
let boris: TestUser;
let timelineId: Uuid;

test.beforeEach(async () => {
  ({ service, anna, boris, timelineId } = await meetInHikes());
});
test.afterEach(() => service.stop());

/** Gives the message's id. */
const write = (by: TestUser, text: string, extra: Content = {}) =>
  send(service, by, timelineId, { text: { text }, ...extra });

/**
 * Sends count messages with one photo each, tied together by a shared groupedId, and gives the id
 * of the first. A count of 3 makes three messages that the page shows as one album; the text goes
 * with the first one.
 */
async function writeAlbum(by: TestUser, text: string, count: number): Promise<bigint> {
  const groupedId = uuidFromString(randomUuid());
  let first = 0n;
  // One after the other and not in parallel, so that the messages keep their order.
  for (let index = 0; index < count; index++) {
    const photo = await storePhoto(service, by, { width: 300, height: 200 }, "teal");
    const msgId = await write(by, index === 0 ? text : "", { groupedId, files: [photo] });
    // 0n is falsy, so the first id is taken and later ones leave it alone.
    first ||= msgId;
  }
  return first;
}

const open = (browser: Parameters<typeof openChatAs>[0], user: TestUser, options = {}) =>
  openChatAs(browser, service, user, "Hikes", options);
/**
 * Without exact, Playwright matches any part of the name regardless of case, and "Reply" would
 * find "Quote reply" as well.
 */
const entry = (page: Page, name: string) => page.getByRole("menuitem", { name, exact: true });
const pill = (page: Page, emoji: string) => page.locator(`[data-reaction="${emoji}"]`);
/**
 * The browser allows this only with the clipboard-read permission, so a test has to open its page
 * with it.
 */
const clipboard = (page: Page) => page.evaluate(() => navigator.clipboard.readText());

test("people react to a message, and see who did and who has read it", async ({ browser }) => {
  const msgId = await write(boris, "Tea at six?");
  const [page, own] = await Promise.all([open(browser, anna), open(browser, boris)]);
  const composer = page.getByRole("textbox", { name: "Write a message" });
  // Leaves a half-written message, so that the later check of the focus stands for someone
  // interrupted while typing.
  await composer.fill("At");
  await messageOf(page, msgId).getByText("Tea at six?").click({ button: "right" });
  await entry(page, "🔥").click();
  await expect(page.getByRole("menu")).toHaveCount(0);
  // The user goes on writing.
  await expect(composer).toBeFocused();
  // Waits for Anna's reaction to arrive at Boris. His click then joins the existing pill, and the
  // count at Anna goes to 2.
  await expect(pill(own, "🔥")).toBeVisible();
  await pill(own, "🔥").click();
  await expect(pill(page, "🔥")).toHaveAccessibleName("🔥 2 reacted");

  await own.bringToFront();
  await pill(own, "🔥").click({ button: "right" });
  // The latest first.
  await expect(own.getByRole("dialog").getByRole("listitem")).toHaveText([/Boris/, /Anna/]);
  // A right click on a pill opens the list of people and must not open the message's own menu as
  // well.
  await expect(own.getByRole("menu")).toHaveCount(0);
  await own.keyboard.press("Escape");
  // A second press by the same person takes the reaction back: 2 becomes 1, and Anna's stays.
  await pill(own, "🔥").click();
  await expect(pill(page, "🔥")).toHaveAccessibleName("🔥 1 reacted");

  await page.bringToFront();
  // The entry "Seen by 1" counts Anna, so the test waits for the read mark before it opens the
  // menu.
  await expect(own.locator("[data-status=read]")).toHaveCount(1);
  await own.bringToFront();
  await messageOf(own, msgId).getByText("Tea at six?").click({ button: "right" });
  await entry(own, "Seen by 1").click();
  await expect(own.getByRole("dialog", { name: "Seen by 1" })).toContainText("Anna");

  await page.bringToFront();
  await messageOf(page, msgId).getByText("Tea at six?").click({ button: "right" });
  // Makes sure that the menu is open; otherwise its absence after the deletion would prove
  // nothing.
  await expect(entry(page, "Reply")).toBeVisible();
  // Deleted through the service and not on a page, so Anna's open menu loses its message from
  // outside and has to close by itself.
  await service.as(boris).timeline.deleteMessage({ timelineId, msgIds: [msgId] });
  await expect(page.getByRole("menu")).toHaveCount(0);
});

test("the keyboard goes from message to message, reacts and answers", async ({ browser }) => {
  await write(boris, "One");
  // Neither the first nor the last message, so reaching it takes real steps through the list.
  const second = await write(boris, "Two");
  await write(boris, "Three");
  const page = await open(browser, anna);
  const composer = page.getByRole("textbox", { name: "Write a message" });
  await expect(composer).toBeFocused();
  await expect(messageOf(page, second)).toBeInViewport();
  // Until then a button leads to what is unread, and goes again.
  await expect(chatButton(page, "Hikes")).not.toHaveAccessibleName(/Unread/);
  // The button would be another stop for Tab, so it has to be gone before the stops are tested.
  await expect(page.getByRole("button", { name: "Scroll to bottom" })).toHaveCount(0);
  const list = page.locator("[data-message-list]");
  await list.focus();
  // One stop, whatever can be pressed in the messages.
  await page.keyboard.press("Tab");
  // Looks at the descendants of the list: Tab must have left it without stopping at anything
  // inside a message.
  await expect(list.locator(":focus")).toHaveCount(0);
  // Going back must land on the list itself, which shows that it is a single stop in both
  // directions.
  await page.keyboard.press("Shift+Tab");
  await expect(list).toBeFocused();
  // From the list the first press goes to the newest message, "Three", and the second to "Two".
  for (const key of ["ArrowUp", "ArrowUp"]) await page.keyboard.press(key);
  await expect(messageOf(page, second)).toBeFocused();
  // The first Enter opens the menu, the arrows move to its reactions, and the last Enter picks 👎.
  // The focus must then return to the message, or the next keys would go nowhere.
  for (const key of ["Enter", "ArrowUp", "ArrowRight", "Enter"]) await page.keyboard.press(key);
  await expect(messageOf(page, second).locator("[data-reaction]")).toContainText("👎");
  await expect(messageOf(page, second)).toBeFocused();
  // Enter opens the menu again, and the second Enter takes the entry that has the focus, which is
  // the reply: the composer gets the focus.
  for (const key of ["Enter", "Enter"]) await page.keyboard.press(key);
  await expect(composer).toBeFocused();
  await page.keyboard.type("To the second");
  await page.keyboard.press("Enter");
  // The sent answer carries a quote that can be pressed, named by the author and text of the
  // message it answers.
  await expect(page.getByRole("button", { name: /Boris Two/ })).toBeVisible();
});

// From here on the keys are typed at the page and not at a field, so the words land wherever the
// focus is. The checks of the focus before and after naming the group are therefore the heart of
// the test.
test("the first words for a new group go into it", async ({ browser }) => {
  const page = await open(browser, anna);
  await page.getByRole("button", { name: "New chat" }).click();
  await page.getByRole("option", { name: "New Group" }).click();
  await page.getByRole("button", { name: "Skip" }).click();
  await expect(
    page.getByRole("region", { name: "New Group" }).getByRole("textbox").first(),
  ).toBeFocused();
  await page.keyboard.type("Boats");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("heading", { name: "Boats" })).toBeVisible();
  await expect(page.getByRole("textbox", { name: "Write a message" })).toBeFocused();
});

test("the keyboard is somewhere after a search, after settings that came with the page, and after the chat", async ({
  browser,
}) => {
  const page = await open(browser, anna);
  const composer = page.getByRole("textbox", { name: "Write a message" });
  const settings = page.getByRole("region").getByRole("button", { name: "Settings", exact: true });
  const searchInChat = page.getByRole("button", { name: "Search in chat" });
  await expect(composer).toBeFocused();
  // Pressing through the locator focuses the button first, so there is a place for the focus to
  // return to when Escape closes the search.
  await searchInChat.press("Enter");
  await expect(page.getByRole("searchbox")).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(searchInChat).toBeFocused();

  // Goes through two situations. In the first the chat is open, and closing the settings must lead
  // to the composer; in the second the chat is closed, and it must lead to the settings button.
  for (const place of [composer, settings]) {
    await settings.press("Enter");
    await expect(page.getByRole("dialog")).toBeVisible();
    // The dialog has to come back with the page. The element that opened it is gone after the
    // reload, so the focus can't simply be handed back to it.
    await page.reload();
    await expect(page.getByRole("dialog").locator(":focus")).toBeVisible();
    // The chat may come after the dialog.
    if (place === composer) await expect(page.getByTestId("composer-input")).toBeAttached();
    await page.keyboard.press("Escape");
    await expect(place).toBeFocused();
    // The settings are closed by now, so this Escape closes the chat and sets up the second round.
    if (place === composer) await page.keyboard.press("Escape");
  }
  // The list may come after the dialog too.
  await expect(chatButton(page, "Hikes")).toBeVisible();
  // The last reload may still bring the chats back.
  await expect(chatButton(page, "Hikes")).toBeVisible();
  // Starts from the settings button, where the second round left the focus: the arrow moves into
  // the chats and Enter opens one.
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await expect(composer).toBeFocused();
});

test("words that are being written are dragged to another place", async ({ browser }) => {
  const page = await open(browser, anna);
  const field = page.getByTestId("composer-input");
  await field.click();
  await page.keyboard.type("rope and lamps");
  // Selects back to the start of the last word, "lamps". Making it bold gives it an element of its
  // own, which can be grabbed and recognised after the move.
  await page.keyboard.press("Control+Shift+ArrowLeft");
  await page.keyboard.press("Control+b");
  await field.locator("strong").hover();
  await page.mouse.down();
  // The drag needs movement while the button is held: the first hover gets it going, and the
  // second brings it to the left edge, in front of "rope".
  await field.hover({ position: { x: 100, y: 20 } });
  await field.hover({ position: { x: 9, y: 20 } });
  await page.mouse.up();
  // The word moves exactly as it was, with no space added: "rope and " keeps its trailing space
  // and "lamps" stands right before it, still bold.
  await expect(field).toHaveText("lampsrope and ");
  await expect(field.locator("strong")).toHaveText("lamps");
  // One undo must bring back both halves of the move, the removal and the insertion.
  await page.keyboard.press("Control+z");
  await expect(field).toHaveText("rope and lamps");
});

test("copies what was meant: the words, those that are selected, or a mention", async ({
  browser,
}) => {
  // Holds a link to a call on this service, so the copied text must contain the full address,
  // whatever the message shows for it.
  const invitation = `Come to ${service.url}call/abcdefghijk at six`;
  const msgId = await write(boris, invitation);
  const page = await open(browser, anna, { permissions: ["clipboard-read", "clipboard-write"] });
  const words = messageOf(page, msgId).getByText("Come to");
  // Near the left edge of the text, so the pointer is on "Come"; the later clicks use the same
  // spot.
  await words.click({ button: "right", position: { x: 5, y: 5 } });
  await entry(page, "Copy text").click();
  // The clipboard is written asynchronously after the click, so it is read until it matches.
  await expect.poll(() => clipboard(page)).toBe(invitation);
  // A double click selects the word under the pointer, "Come". The right click that follows lands
  // inside this selection, and the menu then offers to copy just that.
  await words.dblclick({ position: { x: 5, y: 5 } });
  await words.click({ button: "right", position: { x: 5, y: 5 } });
  await entry(page, "Copy selected").click();
  await expect.poll(() => clipboard(page)).toBe("Come");
  await words.click({ button: "right", position: { x: 5, y: 5 } });
  await entry(page, "Quote reply").click();
  await expect(page.locator("[data-slot=composer]")).toContainText("Come");
});

test("an album is selected, forwarded and deleted as a whole", async ({ browser }) => {
  const before = await write(boris, "Look");
  const first = await writeAlbum(boris, "Three evenings", 3);
  const [page, own] = await Promise.all([open(browser, anna), open(browser, boris)]);
  const album = messageOf(own, first);
  const photos = album.locator("[data-slot=album] [data-media]");
  await expect(photos).toHaveCount(3);

  // An element that isn't shown has no box, and the drag needs coordinates from both.
  const from = await album.boundingBox();
  const to = await messageOf(own, before).boundingBox();
  if (!from || !to) throw new Error("The messages aren't there.");
  // The drag starts 10 pixels in from the right edge of the album and ends at the same distance
  // from the edge of the earlier message.
  await own.mouse.move(from.x + from.width - 10, from.y + from.height / 2);
  await own.mouse.down();
  // Sends several moves on the way, as a hand would, instead of one jump. The selection covers the
  // earlier message and the three of the album, so it counts 4.
  await own.mouse.move(to.x + to.width - 10, to.y + to.height / 2, { steps: 5 });
  await own.mouse.up();
  await expect(own.getByText("4 selected")).toBeVisible();
  // Pressing a single photo takes the whole album out of the selection: 4 less 3 leaves 1. With
  // force, Playwright doesn't wait for the photo itself to be able to receive the click.
  await photos.last().click({ force: true });
  await expect(own.getByText("1 selected")).toBeVisible();
  await own.keyboard.press("Escape");

  // The menu is opened on one photo, yet the question must speak of all three messages.
  await photos.last().click({ button: "right" });
  await entry(own, "Delete").click();
  const question = own.getByRole("dialog", { name: "Delete 3 messages?" });
  await question.getByRole("button", { name: "Delete" }).click();
  await expect(messageOf(page, first)).toHaveCount(0);
  // Counts album parts separately, since the messages after the first could have stayed behind.
  await expect(page.locator("[data-slot=album]")).toHaveCount(0);
  await expect(messageOf(page, before)).toBeVisible();
});

test("a finger that rests on a message opens its menu as a sheet", async ({ browser }) => {
  const msgId = await write(boris, "Shall we walk?");
  // Set through the service, so the pill is there before Anna opens the chat on the phone.
  await service.as(boris).timeline.setReactions({ timelineId, msgId, emojis: ["🎉"] });
  const page = await open(browser, anna, phone);
  // Playwright's tap presses and releases at once. The DevTools protocol, which Chromium offers,
  // lets the finger stay down.
  const touch = await page.context().newCDPSession(page);
  const dialog = page.getByRole("dialog");
  // Puts a finger down 10 pixels inside the target and lifts it only once the dialog is there, so
  // the time it takes to open needs no fixed wait. The touchEnd event has to carry an empty list
  // of points.
  const rest = async (target: ReturnType<typeof pill>) => {
    const box = await target.boundingBox();
    const touchPoints = [{ x: (box?.x ?? 0) + 10, y: (box?.y ?? 0) + 10 }];
    await touch.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
    await expect(dialog).toBeVisible();
    await touch.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  await rest(messageOf(page, msgId).getByText("Shall we walk?"));
  await dialog.getByRole("button", { name: "❤️" }).tap();
  await expect(dialog).toHaveCount(0);
  await expect(pill(page, "❤️")).toHaveAttribute("aria-pressed", "true");
  // The same gesture on a pill opens the people behind that reaction, not the message's menu. Only
  // Boris chose 🎉, so it says "1 reacted".
  await rest(pill(page, "🎉"));
  await expect(page.getByRole("dialog", { name: "1 reacted" })).toContainText("Boris");
});

test("a photo on its way is the picture that it becomes, also after a reload", async ({
  browser,
}) => {
  // Keeps uploads from starting until goOn is called, so both photos stay on their way for as long
  // as the test needs.
  const goOn = service.hold(MediaService.method.initUpload);
  const page = await open(browser, anna);
  const photos = page.locator("[data-mlrow] [data-media]:not([data-bubble])");
  // Makes a plain picture in one colour and sends it through the same steps as a user: choose the
  // file, confirm and send.
  const photo = async (color: string) => {
    const create = { width: 900, height: 1600, background: color, channels: 3 } as const;
    const buffer = await sharp({ create }).png().toBuffer();
    await page
      .locator('input[accept="image/*,video/*"]')
      .setInputFiles({ name: `${color}.png`, mimeType: "image/png", buffer });
    await page.getByRole("button", { name: "Done" }).click();
    await page.getByRole("button", { name: "Send", exact: true }).click();
  };
  await photo("teal");
  await photo("tomato");
  await expect(photos).toHaveCount(2);
  // Cancels the later photo, the tomato one, which leaves the teal one for the rest of the test.
  await photos.last().getByRole("button", { name: "cancel upload" }).click();
  await expect(photos).toHaveCount(1);
  // Rounded, because a layout may give fractions of a pixel. A missing box gives zeros, which
  // can't match the expected size.
  const size = async () => {
    const box = await photos.boundingBox();
    return [box?.width, box?.height].map((length) => Math.round(length ?? 0));
  };
  // The photo is 900 by 1600, and at a height of 400 its width is 400 × 900 / 1600 = 225. The same
  // size must hold while it waits, after the reload and once it has been sent.
  expect(await size()).toEqual([225, 400]);

  // The upload is still held, so what appears now can only come from what the page kept of the
  // unsent photo.
  await page.reload();
  await expect(photos.locator("img")).toHaveCSS("opacity", "1");
  expect(await size()).toEqual([225, 400]);
  goOn();
  await expect(page.locator("[data-status=sent]")).toHaveCount(1);
  await expect(photos.locator("img").last()).toHaveCSS("opacity", "1");
  expect(await size()).toEqual([225, 400]);
  // Boris never had the local file, so his picture shows that the upload itself arrived.
  const other = await open(browser, boris);
  await expect(other.locator("[data-mlrow] img").last()).toHaveCSS("opacity", "1");
});

test("two hundred pictures on a slow line move nothing that is on screen", async ({ browser }) => {
  // Tall, wide, tiny and very narrow pictures, so that different ways of fitting a picture into
  // its place are covered.
  const shapes = [
    { width: 900, height: 1600 },
    { width: 1600, height: 900 },
    { width: 60, height: 60 },
    { width: 301, height: 1207 },
  ];
  // No two are alike: each has to be fetched.
  const photos = await Promise.all(
    Array.from({ length: 200 }, (_, index) => {
      // Goes through the four shapes in turn: index 5 gives the second one. The fallback is there
      // for the type, as the remainder always falls within the list.
      const shape = shapes[index % shapes.length] ?? { width: 1, height: 1 };
      return storePhoto(service, boris, shape, `hsl(${index}, 60%, 50%)`);
    }),
  );
  let first = 0n;
  // The photos were stored in parallel, but Promise.all keeps their order, and the messages are
  // written one by one in it. Pictures 0, 7, 14 and so on get a caption, because their remainder
  // by 7 is 0.
  for (const [index, photo] of photos.entries()) {
    const msgId = await write(boris, index % 7 ? "" : `Picture ${index}`, { files: [photo] });
    first ||= msgId;
  }
  // Switched on after the photos are stored, so that it bears on the page's loading and not on the
  // preparation.
  service.media({ slow: 150 });
  const page = await open(browser, anna);
  // Runs in the page and notes each picture whose height changes after it was first measured.
  await page.evaluate(() => {
    const heights = new Map<Element, number>();
    const moved: string[] = [];
    const observer = new ResizeObserver((entries) => {
      for (const { target } of entries) {
        const height = target.getBoundingClientRect().height;
        const before = heights.get(target);
        // The first report of an element only records its height. Elements that were taken out of
        // the page also report a change and are left out, and so are differences of up to half a
        // pixel: 400 to 400.3 passes, while 400 to 410 is noted.
        if (before !== undefined && target.isConnected && Math.abs(before - height) > 0.5) {
          moved.push(`${before} → ${height}`);
        }
        heights.set(target, height);
      }
    });
    const follow = () => {
      for (const picture of document.querySelectorAll("[data-media]")) observer.observe(picture);
    };
    follow();
    // Scrolling adds pictures as it goes, so each change of the document looks for them again.
    new MutationObserver(follow).observe(document.body, { childList: true, subtree: true });
    // Put on window, so that the last evaluate can read the list from outside.
    Object.assign(window, { moved });
  });
  // The wheel acts on what is under the pointer, so it is first placed over the messages.
  await page.mouse.move(800, 400);
  // Scrolls up step by step until the oldest picture is in view. The short timeout and the zero
  // interval keep the scrolling quick, so pictures pass by before they have loaded.
  await expect(async () => {
    await page.mouse.wheel(0, -900);
    await page.waitForTimeout(50);
    await expect(messageOf(page, first)).toBeInViewport({ timeout: 10 });
  }).toPass({ intervals: [0] });
  // Once this picture is fully visible, the move from placeholder to image has happened here too,
  // and the list of changes can be judged.
  await expect(messageOf(page, first).locator("img").last()).toHaveCSS("opacity", "1");
  expect(await page.evaluate(() => (window as unknown as { moved: string[] }).moved)).toEqual([]);
});

test("a round video is heard once when it is pressed, and falls silent out of sight", async ({
  browser,
}) => {
  const film = new URL("../service/seed/films/round-hello.webm", import.meta.url);
  const note = await storeFile(service, boris, Buffer.from(await readFile(film)), {
    fileName: "note.webm",
    mime: "video/webm",
    image: { width: 384, height: 384 },
    video: { durationSeconds: 4, isRound: true },
  });
  // Thirty lines before the video make the chat long enough to scroll it out of sight. It is sent
  // last, so the chat opens with it in view.
  for (let index = 0; index < 30; index++) await write(anna, `Line ${index}`);
  await write(boris, "", { files: [note] });
  const page = await open(browser, anna);
  const button = page.getByRole("button", { name: "Video message", exact: true });
  const video = button.locator("video");
  const state = () =>
    video.evaluate(({ muted, paused, loop }: HTMLVideoElement) => ({ muted, paused, loop }));
  // Before it is pressed, the video plays by itself, silent and in a loop.
  await expect.poll(state).toEqual({ muted: true, paused: false, loop: true });
  await button.click();
  // The press turns the sound on and the loop off, so that it is heard through once and then ends.
  await expect.poll(state).toEqual({ muted: false, paused: false, loop: false });
  const ring = button.locator("circle");
  // Reads the offset from the circle's inline style. While that holds no number the result is NaN,
  // which isn't less than anything, so the poll goes on.
  const left = () => ring.evaluate((circle) => Number.parseFloat(circle.style.strokeDashoffset));
  await expect.poll(left).toBeLessThan(250);
  await page.mouse.move(800, 400);
  await page.mouse.wheel(0, -900);
  // Out of sight the video goes back to muted and looping, and it is paused as well, so it doesn't
  // play on unseen.
  await expect.poll(state).toEqual({ muted: true, paused: true, loop: true });
});
