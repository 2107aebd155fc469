/*
 * Checks the column of chats in the real app, with Anna and Boris as its users. Chats and messages
 * are mostly made through the service's own calls, while `openAs` gives a user a signed-in browser
 * whose rows are then read, clicked and reached by keys. Boris joins each chat that Anna creates,
 * which already counts as one unread message for her, and the expected numbers build on that. Each
 * test has a fresh service, since chats, settings and read states would otherwise pass from one
 * test to the next.
 */
import { type Browser, expect, type Locator, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { openSignedIn } from "./testing/app-page";
import { expectNoBarriers } from "./testing/barriers";
import { startWithTwo } from "./testing/hikes";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;

test.beforeEach(async () => {
  ({ service, anna, boris } = await startWithTwo());
});
test.afterEach(() => service.stop());

/** A chat of Anna's that Boris is in. */
async function createChat(kind: ChatKind, title: string): Promise<Chat> {
  // The handle comes from the title, "Hikes" giving `our_hikes`, so titles within a test have to
  // differ.
  const handle = `our_${title.toLowerCase()}`;
  const { chat } = await service.as(anna).chat.createChat({ kind, title, handle });
  await service.as(boris).chat.joinChat({ chatId: chat?.id });
  return chat as Chat;
}

/**
 * It needs no more than a `timelineId`, so topics and calls can be written to as well as chats.
 * Boris is the default author because his messages are the ones that Anna has yet to read.
 */
const say = ({ timelineId }: Pick<Chat, "timelineId">, text: string, by = boris) =>
  service.as(by).timeline.sendMessage({
    target: { to: { case: "timelineId", value: timelineId as Uuid } },
    randomId: uuidFromString(randomUuid()),
    text: { text },
  });

/** A browser of its own, in which somebody is signed in. */
async function openAs(
  browser: Browser,
  user: TestUser,
  size = { width: 1280, height: 800 },
  locale = "en-GB",
) {
  // Each context has its own storage and session, so two of them for one user share only what the
  // service tells them.
  const context = await browser.newContext({
    viewport: size,
    locale,
    reducedMotion: "reduce",
  });
  const page = await context.newPage();
  await openSignedIn(page, service, user);
  await expect(page.getByRole("region", { name: "Ulmera" })).toBeVisible();
  return page;
}

const rows = (page: Page) => page.getByRole("region", { name: "Ulmera" }).getByRole("listitem");
const row = (page: Page, title: string) => rows(page).filter({ hasText: title });
const open = (row: Locator) => row.getByRole("button").first().click();
async function choose(page: Page, title: string, ...entries: string[]): Promise<void> {
  await row(page, title).click({ button: "right" });
  // Each click may open the next level of the menu, so the entries are given from the outside in,
  // as in "Folder", "New folder".
  for (const name of entries) await page.getByRole("menuitem", { name }).click();
}

// A newcomer counts as a message too.
test("what waits is counted in every browser, and read in every browser", async ({ browser }) => {
  const hikes = await createChat(ChatKind.GROUP, "Hikes");
  const pages = [await openAs(browser, anna), await openAs(browser, anna)] as const;
  const expectRow = async (text: RegExp) => {
    for (const page of pages) {
      const button = row(page, "Hikes").getByRole("button").first();
      await expect(button).toHaveAccessibleName(text);
    }
  };
  await say(hikes, "Who comes along?");
  await say(hikes, "On Saturday");
  // Three are unread: Boris's joining and his two messages. The row shows only the last text.
  await expectRow(/^Hikes \d\d:\d\d Boris: On Saturday Unread messages: 3$/);
  // One browser was away meanwhile.
  await pages[1].context().setOffline(true);
  await say(hikes, "At nine");
  // Once the first browser has the message it is surely out, and the other one, still offline, has
  // missed it.
  await expect(row(pages[0], "At nine")).toBeVisible();
  await pages[1].context().setOffline(false);
  await expectRow(/Boris: At nine Unread messages: 4$/);
  await pages[1].reload();
  // The reload must neither lose the missed message nor count it twice, so the number stays at 4.
  await expectRow(/Boris: At nine Unread messages: 4$/);
  await choose(pages[0], "Hikes", "Mark as read");
  // Only the first browser marked the chat as read. The pattern ends after the text, so neither
  // may show a count any more.
  await expectRow(/Boris: At nine$/);
});

test("after a reload the list comes as it was, in one piece", async ({ browser }) => {
  const chats: Chat[] = [];
  for (const title of ["First", "Second", "Third", "Fourth"]) {
    const chat = await createChat(ChatKind.GROUP, title);
    await say(chat, `Hello, ${title}`);
    chats.push(chat);
  }
  const { call } = await service.as(boris).sync.getChatState({ chatId: chats[0]?.id });
  // This goes into the timeline of the first chat's call, not of the chat itself.
  await say(call ?? {}, "Who comes?");
  await service.as(anna).chat.updateChatUserSettings({ chatId: chats[1]?.id, pinned: true });
  await service.as(anna).chat.updateChatUserSettings({ chatId: chats[2]?.id, isArchived: true });
  const page = await openAs(browser, anna);
  // Second is pinned and Third is archived. First stays below Fourth, so what was said in its call
  // didn't lift it.
  await expect(rows(page)).toHaveText([/Second/, /Fourth/, /First/, /Saved Messages/]);
  const before = await page.locator("[data-left-peer-key] > button").evaluateAll(readRows);
  // The script runs on the reload before the app's own code, so it sees the list from its first
  // row on. `readRows` is put in as source text and therefore can't use anything from outside
  // itself. A list is noted only when it isn't empty and differs from the last one noted.
  await page.addInitScript(`
    globalThis.seenLists = [];
    const readRows = ${readRows};
    new MutationObserver(() => {
      const texts = readRows([...document.querySelectorAll("[data-left-peer-key] > button")]);
      if (texts.length > 0 && String(seenLists.at(-1)) !== String(texts)) seenLists.push(texts);
    }).observe(document, { childList: true, subtree: true, characterData: true });
  `);
  await page.reload();
  await expect(rows(page)).toHaveCount(before.length);
  // Meanwhile the service says once more what it knows.
  await page.waitForTimeout(1000);
  // One single entry means that the list never came in parts, in another order or with other
  // texts.
  expect(await page.evaluate("seenLists")).toEqual([before]);
});

/** What the rows say; runs in the page. */
const readRows = (buttons: Element[]): (string | null | undefined)[] =>
  buttons.map(
    (button) => document.getElementById(`${button.getAttribute("aria-labelledby")}`)?.textContent,
  );

test("chats are put into folders and the archive, and reached by keys", async ({ browser }) => {
  await createChat(ChatKind.GROUP, "Hikes");
  await createChat(ChatKind.GROUP, "Studio");
  const page = await openAs(browser, anna);
  await choose(page, "Hikes", "Folder", "New folder");
  // The spaces at the ends go and those inside shrink to one: the folder is called "Free time".
  await page.getByLabel("Name").fill("  Free   time ");
  await page.keyboard.press("Enter");
  const folders = page.getByRole("tablist", { name: "Chat folders" }).getByRole("tab");
  // A tab's text runs into its count, so "All Chats2" is "All Chats" with a 2, for Hikes and
  // Studio. Saved Messages is a row as well but isn't counted.
  await expect(folders).toHaveText(["All Chats2", "Free time1"]);
  await page.keyboard.press("Control+Shift+Digit2");
  await expect(rows(page)).toHaveText([/Hikes/]);
  await choose(page, "Hikes", "Archive");
  await expect(page.getByText("No chats yet")).toBeVisible();
  // With a chat in it, the archive is the last tab, after the user's own folders.
  await folders.last().click();
  await choose(page, "Hikes", "Unarchive");
  // Its folder is gone with the last chat: all chats are shown.
  await expect(folders).toHaveText(["All Chats2", "Free time1"]);
  await expect(rows(page)).toHaveCount(3);
  // The app's settings travel as JSON in bytes. They are changed through the service, so the open
  // page has to hear of it.
  const app = new TextEncoder().encode(
    JSON.stringify({ ui: { folders: { archiveHidden: true } } }),
  );
  await service.as(anna).user.updateSettings({ app });
  await choose(page, "Studio", "Archive");
  await page.getByRole("button", { name: "Show archive" }).click();
  await expect(folders.last()).toHaveText("Archive1");

  // Two steps down and one up end on Hikes, which Enter then opens.
  for (const key of ["ArrowDown", "ArrowDown", "ArrowUp", "Enter"]) await page.keyboard.press(key);
  await expect(page.getByRole("heading", { name: "Hikes", exact: true })).toBeVisible();
  await page.keyboard.press("Control+Shift+Digit0");
  await expect(page.getByRole("heading", { name: "Saved Messages" })).toBeVisible();
});

test("a forum shows its topics beside the chats, until the user leaves it", async ({ browser }) => {
  const forum = await createChat(ChatKind.FORUM, "Garden");
  const { topic } = await service
    .as(anna)
    .chat.createTopic({ forumId: forum.id, title: "Tomatoes" });
  const page = await openAs(browser, boris);
  // The topic has a timeline of its own, yet the forum's row has to show what is said there.
  await say(topic as Chat, "They are red", anna);
  await expect(row(page, "Garden")).toContainText("Anna: They are red");
  await open(row(page, "Garden"));
  const panel = page.getByRole("region", { name: "Garden" });
  await open(panel.getByRole("listitem"));
  await expect(page.getByRole("heading", { name: "Tomatoes" })).toBeVisible();
  await panel.getByRole("button", { name: "Forum actions" }).click();
  await page.getByRole("menuitem", { name: "Leave forum" }).click();
  // The menu's entry opens a dialog, and its button has the same words, so the search is kept to
  // the dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Leave forum" }).click();
  await expect(panel).toBeHidden();
  await expect(rows(page)).toHaveText([/Saved Messages/]);
});

test("the column keeps the width that it was given", async ({ browser }) => {
  const page = await openAs(browser, anna);
  const column = page.getByRole("region", { name: "Ulmera" });
  const width = async () => Math.round((await column.boundingBox())?.width ?? 0);
  const drag = async (toX: number) => {
    // The column is grabbed 2 pixels inside its right edge, and that distance stays: a drag to 450
    // makes it 452 wide.
    await page.mouse.move((await width()) - 2, 400);
    await page.mouse.down();
    await page.mouse.move(toX, 400, { steps: 5 });
    await page.mouse.up();
  };
  // While the app is still fading in it doesn't hear the mouse.
  await expect(async () => {
    // 900 is far past the limit, so the width stops at 600. Trying again does no harm, because
    // each drag starts from the width of that moment.
    await drag(900);
    expect(await width()).toBe(600);
  }).toPass();
  await drag(450);
  await expect.poll(width).toBe(452);
  await page.reload();
  await expect(column).toBeVisible();
  expect(await width()).toBe(452);
});

test("offers leave room for chats in a low window with large text", { tag: "@window" }, async ({
  browser,
}) => {
  for (const title of ["Hikes", "Studio", "Board"]) await createChat(ChatKind.GROUP, title);
  const page = await openAs(browser, anna, { width: 800, height: 600 }, "ru-RU");
  await page.evaluate(() => localStorage.setItem("ulmera:text-scale", "1.3"));
  // The stored text size is there for the app when it starts again.
  await page.reload();
  await expect(page.getByText("Включите уведомления")).toBeVisible();
  const invitation = page.locator("footer").getByText("Пригласить в Ulmera").first();
  await expect(invitation).toBeAttached();
  // The invitation is in the page but gives way, as the offer of notifications already takes up
  // room.
  await expect(invitation).toBeHidden();
  // The third row has to fit almost whole; the missing hundredth allows for fractions of a pixel.
  await expect(rows(page).nth(2)).toBeInViewport({ ratio: 0.99 });
});

test("screen readers find a list whose rows say all that they show", async ({ browser }) => {
  const hikes = await createChat(ChatKind.GROUP, "Hikes");
  await say(hikes, "On Saturday");
  const page = await openAs(browser, anna);
  // Boris's joining and his message make 2. The first button is quoted because YAML would take the
  // colon and space in it for a key.
  await expect(page.getByRole("region", { name: "Ulmera" }).getByRole("list")).toMatchAriaSnapshot(`
    - list:
      - listitem:
        - 'button /Hikes .* Boris: On Saturday Unread messages: 2/'
      - listitem:
        - button /Saved Messages/
  `);
  await expectNoBarriers(page);
});
