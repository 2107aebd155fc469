/*
 * Drives the app in a browser through finding people, chats and messages, making chats and topics,
 * taking an invitation and stepping back out again. Before each test the shared variables get a
 * new service and its two users, and afterwards that service is stopped. The helpers read these
 * variables, so they work only while a test runs. openAs gives a user a page in a separate
 * context, so what one person does can be watched on another's screen. Chats and messages that
 * merely set the scene are made through the service's client instead of the page.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString, uuidToString } from "../src/schema/ids";
import { ROUTER_SYNC_COOLDOWN_MS } from "../src/shell/routes/router-sync";
import { findChat, openSignedIn } from "./testing/app-page";
import { expectNoBarriers } from "./testing/barriers";
import { startWithTwo } from "./testing/hikes";
import { test } from "./testing/test";

/**
 * Filled in before each test. Nothing at module level may read them while the file loads; the
 * helpers below read them when called.
 */
let service: TestService;
let anna: TestUser;
let boris: TestUser;

test.beforeEach(async () => {
  // The parentheses are needed: a statement that begins with a brace would be parsed as a block,
  // not as an assignment.
  ({ service, anna, boris } = await startWithTwo());
});
test.afterEach(() => service.stop());

const wide = { width: 1280, height: 800 };
const phone = { width: 390, height: 844 };

/** A browser of its own, in which somebody is signed in. */
async function openAs(browser: Browser, user: TestUser, viewport = wide): Promise<Page> {
  // A context has its own storage, which lets several users be signed in at the same time. The
  // locale is fixed because the tests find things by their English names.
  const context = await browser.newContext({ viewport, locale: "en-GB", reducedMotion: "reduce" });
  const page = await context.newPage();
  await openSignedIn(page, service, user);
  await expect(column(page)).toBeVisible();
  return page;
}

/**
 * List lookups are confined to this region, since the same title or message may also stand in the
 * open chat. Locators are resolved at each use, so they can be made before the element exists and
 * used again after it was redrawn.
 */
const column = (page: Page) => page.getByRole("region", { name: "Ulmera" });
const rows = (page: Page) => column(page).getByRole("listitem");
const search = (page: Page) => column(page).getByRole("searchbox", { name: "Search…" });
/**
 * The exact option counts for strings alone. A regular expression is matched as written, so a
 * caller who knows just the start or end of a name passes one with ^ or $.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).click();
const heading = (page: Page, name: string) => page.getByRole("heading", { name, exact: true });
const address = (path: string) => new URL(`#${path}`, service.url).href;

/**
 * Filling replaces what was in the box. It returns once Enter is pressed and doesn't wait for
 * delivery, so callers look for the text themselves.
 */
async function write(page: Page, text: string): Promise<void> {
  await page.getByRole("textbox", { name: "Message" }).fill(text);
  await page.keyboard.press("Enter");
}

/**
 * Sends through the service without a page. With replyTo the message goes into the thread of that
 * message; without it the field stays undefined and the message stands in the chat itself. Each
 * call takes a new random id, so equal texts are still separate messages.
 */
const say = (by: TestUser, { timelineId }: Chat, text: string, replyTo?: bigint) =>
  service.as(by).timeline.sendMessage({
    target: { to: { case: "timelineId", value: timelineId as Uuid } },
    randomId: uuidFromString(randomUuid()),
    text: { text },
    threadRootMsgId: replyTo,
  });

/**
 * The chat is made in Anna's name, so Boris has to join or search to get to it. Without a handle
 * it has no public address to be opened by.
 */
async function createChat(kind: ChatKind, title: string, handle?: string): Promise<Chat> {
  const { chat } = await service.as(anna).chat.createChat({ kind, title, handle });
  return chat as Chat;
}

test("two newcomers find each other, and a group that one of them makes", async ({ browser }) => {
  // The awaits run one after the other, so both pages are ready before anything is sent. That is
  // why Boris can be shown as online below, and why his list has to change without a reload.
  const [hers, his] = [await openAs(browser, anna), await openAs(browser, boris)];
  await search(hers).fill("boris");
  const found = column(hers).getByRole("button", { name: /^Boris Koch/ });
  await expect(found.locator("[data-slot=presence-dot][data-state=online]")).toBeVisible();
  await found.click();
  const message = hers.getByRole("button", { name: "Message", exact: true });
  await expect(message).toBeVisible();
  // Escape leaves the search, then what was found.
  await hers.keyboard.press("Escape");
  // Both elements are checked after the first Escape to prove that one press takes away one layer:
  // the result goes, while what it opened stays until the second press.
  await expect(found).toBeHidden();
  await expect(message).toBeVisible();
  await hers.keyboard.press("Escape");
  await expect(message).toBeHidden();
  await search(hers).fill("boris");
  await found.click();
  await message.click();
  await write(hers, "Is that you?");
  await expect(rows(his).filter({ hasText: "Is that you?" })).toBeVisible();

  await press(hers, "Back");
  await press(hers, "New chat");
  await hers.getByRole("option", { name: "New Group" }).click();
  await hers.getByRole("region", { name: "New Group" }).getByRole("combobox").fill("koch");
  await hers.getByRole("option", { name: "Boris Koch" }).click();
  // The label counts who was chosen, here one person.
  await press(hers, "Next · 1");
  await hers.getByLabel("Title").fill("Pier crew");
  await hers.getByLabel("Public address").fill("@pier_crew");
  // Waits for the check of the address to answer, so that Enter doesn't submit the form while it
  // is still under way.
  await expect(hers.getByText("Username is available.")).toBeVisible();
  await hers.keyboard.press("Enter");
  await expect(heading(hers, "Pier crew")).toBeVisible();

  await search(his).fill("pier");
  await press(his, /^Pier crew @pier_crew/);
  await his.getByRole("dialog").getByRole("button", { name: "Join" }).click();
  await expect(heading(his, "Pier crew")).toBeVisible();
  await write(his, "Here I am");

  // A third user is needed because Boris is a member by now. She comes by the public address
  // instead of the search.
  const vera = await service.createUser({ name: "Vera", handle: "vera_h" });
  const theirs = await openAs(browser, vera);
  await theirs.goto(address("/@pier_crew"));
  await press(theirs, "Join");
  await write(theirs, "Me too");
  // The text can stand both in the list and in the chat, and a locator that matches two elements
  // would fail the expectation, hence first().
  for (const page of [hers, his]) await expect(page.getByText("Me too").first()).toBeVisible();
});

test("searching leaves nothing in the list, and a found message opens where it stands", async ({
  browser,
}) => {
  // Anna's group, which Boris doesn't join. He can meet it as a search result, but it must be
  // missing from his list at the end.
  await createChat(ChatKind.GROUP, "Lantern club", "lantern_club");
  const { chat: own } = await service
    .as(boris)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Boats" });
  const sent = await say(boris, own as Chat, "The lantern is on");
  // Sixty messages, Wave 0 to Wave 59, push the first one far up, so seeing it in the viewport
  // later shows that the chat was scrolled to it. Each is awaited to keep them in order.
  for (let count = 0; count < 60; count++) await say(boris, own as Chat, `Wave ${count}`);
  // The reply is the newest message but belongs to the thread of the oldest one, so opening it has
  // to bring both places into view.
  await say(boris, own as Chat, "No, it went out", sent.message?.msgId);
  const page = await openAs(browser, boris);
  await search(page).fill("lantern");
  await expect(page.getByRole("button", { name: "Lantern club @lantern_club" })).toBeVisible();
  await expectNoBarriers(page);
  await search(page).fill("went out");
  await press(page, /No, it went out$/);
  // Its thread opens beside the message that it belongs to.
  const root = page.getByRole("group").getByText("The lantern is on");
  const thread = page.getByRole("complementary");
  await expect(root.first()).toBeInViewport();
  await expect(thread.getByText("No, it went out")).toBeInViewport();
  // Typed in lower case, yet it has to find "Wave 59", the last one that the loop sent.
  await search(page).fill("wave 59");
  await press(page, /Wave 59$/);
  await expect(page.getByRole("main").getByText("Wave 59")).toBeInViewport();
  await page.keyboard.press("Control+f");
  await expect(search(page)).toBeFocused();
  await page.keyboard.type("tide");
  // The box still held "wave 59" before the shortcut. The exact value shows that typing replaced
  // the old text instead of adding to it.
  await expect(search(page)).toHaveValue("tide");
  // Escape leaves the search, not the chat beside it, wherever the focus is.
  for (const leave of [page.keyboard, search(page)]) {
    // The keyboard presses wherever the focus happens to be, while the locator focuses the box
    // first. Two rows, Boats and Saved Messages, mean that the results have given way to the list.
    await leave.press("Escape");
    await expect(rows(page)).toHaveCount(2);
    await expect(page.getByRole("main").getByText("Wave 59")).toBeInViewport();
    // Gives the next round a search to leave. What the last round fills in is emptied right after
    // the loop.
    await search(page).fill("wave 59");
  }
  await search(page).fill("");
  await page.keyboard.press("Tab");
  await expect(rows(page)).toHaveCount(2);
  // The pattern asks for at least one character: the focus must have stayed in the column, on
  // something that has a name.
  await expect(column(page).locator(":focus")).toHaveAccessibleName(/./);
  for (const isReloaded of [false, true]) {
    if (isReloaded) await page.reload();
    // An array of patterns fixes both the number and the order of the rows. Checking again after
    // the reload shows that the searches left nothing that is loaded back either.
    await expect(rows(page)).toHaveText([/Boats/, /Saved Messages/]);
  }
});

test("on a phone Back ends a search, and the next touch of the box begins another", async ({
  browser,
}) => {
  // Made without a handle, so the button's whole name is the title and the exact match below can
  // find it.
  await createChat(ChatKind.GROUP, "Lantern club");
  const page = await openAs(browser, anna, phone);
  await findChat(page, "Lantern club");
  const found = page.getByRole("button", { name: "Lantern club", exact: true });
  const button = page.getByRole("main").getByRole("button", { name: "Back" });
  // The browser's own Back and the button in the chat must do the same. Each round ends at the
  // plain list, so the second starts where the first did.
  for (const leaveChat of [() => page.goBack(), () => button.click()]) {
    await search(page).click();
    // As fast as people type: what comes at once after a step back belongs to that step.
    await search(page).pressSequentially("lantern", { delay: 80 });
    await found.click();
    await expect(heading(page, "Lantern club")).toBeVisible();
    // What changes within that time belongs to the step before.
    await page.waitForTimeout(ROUTER_SYNC_COOLDOWN_MS);
    await leaveChat();
    // Nothing lies over it any more.
    await found.click({ trial: true });
    await expect(search(page)).toHaveValue("lantern");
    // Touching the box and opening the chat were two steps. The first step back led to the search
    // with its text kept, and this one ends the search and empties the box.
    await page.goBack();
    await expect(rows(page)).toHaveText([/Lantern club/, /Saved Messages/]);
    await expect(search(page)).toHaveValue("");
  }
});

test("a topic is made, written in and muted, and the others see it live", async ({ browser }) => {
  const forum = await createChat(ChatKind.FORUM, "Garden", "our_garden");
  const [hers, his] = [await openAs(browser, anna), await openAs(browser, boris)];
  await his.goto(address("/@our_garden"));
  await press(his, "Join");
  const panel = (page: Page) => page.getByRole("region", { name: "Garden" });
  await expect(panel(his)).toContainText("No topics yet");

  await hers.goto(address(`/chats?forum=${uuidToString(forum.id)}`));
  await press(hers, "Forum actions");
  await hers.getByRole("menuitem", { name: "Create topic" }).click();
  // Typed with two spaces between the first words; the name is expected with one below.
  await hers.getByRole("textbox", { name: "Topic name" }).fill("Tomatoes  and beans");
  await hers.keyboard.press("Enter");
  // Beside it stands the button of the call.
  const topic = (page: Page) => panel(page).getByRole("listitem").getByRole("button").first();
  await topic(hers).click();
  await write(hers, "They are red");
  // The gap in the pattern takes whatever stands between title and last message, and \d a count of
  // one digit. His page isn't reloaded, so all of this has to arrive live.
  await expect(topic(his)).toHaveAccessibleName(
    /^Tomatoes and beans .* They are red Unread messages: \d$/,
  );
  await topic(his).click();
  await press(his, "Chat actions");
  await his.getByRole("menuitem", { name: "Mute" }).click();
  await his.getByRole("menuitem", { name: "Forever" }).click();
  await press(his, "Chat actions");
  // Opening the menu anew and finding the opposite entry shows that muting took effect.
  await expect(his.getByRole("menuitem", { name: "Unmute" })).toBeVisible();
});

test("an invitation is shown, taken, and closed by Back", async ({ browser }) => {
  const chat = await createChat(ChatKind.GROUP, "Hikes");
  const { invite } = await service.as(anna).invite.createChatLink({ chatId: chat.id });
  // The kind is a tagged union, so the secret can be read only after the case is known to be
  // chatLink.
  const secret = invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  const page = await openAs(browser, boris, phone);
  await page.goto(address(`/+${secret}`));
  const dialog = page.getByRole("dialog", { name: "Open a link" });
  await expect(dialog).toContainText("Hikes");
  // Opening the link was a step of its own, so Back closes the dialog. The same link must open
  // again further down.
  await page.goBack();
  await expect(dialog).toBeHidden();
  await page.goto(address("/+nothing"));
  await expect(dialog).toContainText("Nothing found for this link or address");
  await page.goto(address(`/+${secret}`));
  await dialog.getByRole("button", { name: "Join" }).click();
  await expect(heading(page, "Hikes")).toBeVisible();
});

test("steps of a new chat go back one by one, and keep who was chosen", async ({ browser }) => {
  const page = await openAs(browser, anna);
  // As a contact, Boris is offered in the picker below without a search for him.
  await service.as(anna).user.addContact({ userId: uuidFromString(boris.id) });
  const chosen = page.getByRole("button", { name: "Remove Boris Koch" });
  const chooseKind = () => page.getByRole("option", { name: "New Channel" }).click();
  await press(page, "New chat");
  await expect(page.getByRole("combobox")).toBeFocused();
  await chooseKind();
  // The step before is still there while it slides away.
  const step = page.getByRole("region", { name: "New Channel" });
  await step.getByRole("option", { name: "Boris Koch" }).click();
  await press(page, "Next · 1");
  await expect(page.getByLabel("Title")).toBeFocused();
  await expect(page.getByText("1 subscriber")).toBeVisible();
  await expectNoBarriers(page);
  await page.keyboard.press("Escape");
  await expect(chosen).toBeVisible();
  await page.keyboard.press("Escape");
  // Going back one step kept Boris, but going back to the choice of kind and choosing again starts
  // empty: Skip stands where "Next · 1" was.
  await chooseKind();
  await expect(page.getByRole("button", { name: "Skip" })).toBeVisible();
  await expect(chosen).toBeHidden();
  await page.keyboard.press("Escape");
  await expect(page.getByRole("option", { name: "New Channel" })).toBeVisible();
  await page.keyboard.press("Escape");
  // Once the last step is closed, the focus has to return to the button that began it all.
  await expect(page.getByRole("button", { name: "New chat" })).toBeFocused();
});

test("Back leaves a new chat step by step, and never returns to a link that was followed", async ({
  browser,
}) => {
  for (const options of [phone, wide]) await leaveNewChat(await openAs(browser, anna, options));
});

/**
 * Goes through the steps with the browser's Back instead of Escape. The typed title has to outlive
 * both a step back and being led elsewhere in the middle.
 */
async function leaveNewChat(page: Page): Promise<void> {
  const title = page.getByLabel("Title");
  await findChat(page, "Saved Messages");
  await press(page, "New chat");
  await page.getByRole("option", { name: "New Group" }).click();
  await press(page, "Skip");
  await title.fill("Pier crew");
  await page.goBack();
  await press(page, "Skip");
  await expect(title).toHaveValue("Pier crew");
  // A notification leads elsewhere.
  await page.evaluate(() => location.assign("#/chats"));
  await expect(title).toBeHidden();
  await press(page, "New chat");
  await page.getByRole("option", { name: "New Group" }).click();
  await press(page, "Skip");
  await expect(title).toHaveValue("Pier crew");
  // Two steps back, from the title to the choice of people and from there to the choice of kind,
  // with a check between them that each took a single step.
  await page.goBack();
  await expect(page.getByRole("button", { name: "Skip" })).toBeVisible();
  await expect(title).toBeHidden();
  await page.goBack();
  await page.getByRole("option", { name: "Join via link" }).click();
  await page.getByLabel("Link or @address").fill("@boris_k");
  await press(page, "Open");
  await expect(page.getByRole("button", { name: "Message", exact: true })).toBeVisible();
  // One step back has to show the list's button again. If the step that asked for the link were
  // still in the history, that step would appear instead.
  await page.goBack();
  await expect(page.getByRole("button", { name: "New chat" })).toBeVisible();
}
