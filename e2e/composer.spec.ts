/*
 * Drives the message composer in real browser pages and checks what people see there and what the
 * service hands on to others. Before each test a fresh service gets two users and two groups;
 * `open` then loads the composer page, signs in where needed and selects a chat. Separate browser
 * contexts play separate devices or people, so text that turns up in both has gone through the
 * service. `press` sends keys to whatever has the focus, which is why the tests wait for focus,
 * lists and texts between steps, while `message` and `formats` read the outcome.
 */
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { refuse } from "../service/core/refusals";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;

test.use({
  contextOptions: { reducedMotion: "reduce" },
  permissions: ["clipboard-read", "clipboard-write"],
});
// The service keeps unsent text and hands it to other devices, so a service shared between tests
// would let one test's leftovers appear in the next one's input.
test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { id } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: id });
  // Boris doesn't join this one. It gives Anna a second chat to switch to, with an input of its
  // own.
  await service.as(anna).chat.createChat({ kind: ChatKind.GROUP, title: "Garden" });
});
test.afterEach(() => service.stop());

/**
 * Leave `user` out only for a context that has signed in before: the session outlives a closed
 * page, so no form has to be filled. In a new context the chat button would not be reached without
 * signing in.
 */
async function open(context: BrowserContext, user?: TestUser, chat = "Hikes"): Promise<Page> {
  const page = await context.newPage();
  await page.goto(new URL("dev/composer.html", service.url).href);
  if (user) {
    await page.getByLabel("Email").fill(user.email);
    await page.getByLabel("Password").fill(user.password);
    await page.getByRole("button", { name: "Sign in" }).click();
  }
  await show(page, chat);
  return page;
}

const input = (page: Page) => page.getByTestId("composer-input");
/**
 * Waiting for the focus is part of the switch: `press` types into whatever is focused, so without
 * it the first keys could land in the chat that is being left, or nowhere.
 */
const show = async (page: Page, chat: string) => {
  await page.getByRole("button", { name: chat, exact: true }).click();
  await expect(input(page)).toBeFocused();
};
/**
 * A string in `hasText` matches any part of the text, whatever its case, so "first" finds "first
 * one" as well.
 */
const message = (page: Page, text: string) =>
  page.getByLabel("Messages").getByRole("listitem").filter({ hasText: text });
/**
 * Gives the formats as "kind offset length", joined by commas. The attribute is read once and not
 * retried, so wait for the message's text before calling this.
 */
const formats = (page: Page, text: string) => message(page, text).getAttribute("data-entities");

/** The keys one after another, and a press on the toolbar; what is neither is typed. */
async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    if (key === "Quote") {
      await page.getByRole("button", { name: key }).click();
    } else if (key === "Tab") {
      // It chooses from a list, which people see before; without one it leaves the input.
      await expect(page.getByRole("option").first()).toBeVisible();
      await page.keyboard.press(key);
    } else if (/^(?:Control|Shift|Arrow|Home|End|Enter|Escape|Back|Delete)/.test(key)) {
      // The pattern looks only at the beginning, so a text to be typed must not start with one of
      // these words: "Ends soon" would be taken for a key and not be written.
      await page.keyboard.press(key);
    } else {
      await page.keyboard.type(key);
    }
  }
}

test("what is begun on one device goes on in the open chat of another, until it is sent", async ({
  browser,
}) => {
  const [one, two] = [await browser.newContext(), await browser.newContext()];
  const [desk, phone] = [await open(one, anna), await open(two, anna)];
  await press(desk, "half a");
  await expect(input(phone)).toHaveText("half a");
  // The phone's input has had the focus since `open`. The text that arrived must leave the caret
  // at its end, or " word" would not complete "half a".
  await press(phone, " word", "Enter");
  await expect(message(desk, "half a word")).toBeVisible();

  // Nothing has waited for the desk's input to become empty after the phone sent the message, so
  // it is cleared by hand before the next text.
  await press(desk, "Control+a", "Delete", "next");
  await expect(input(phone)).toHaveText("next");
  await press(desk, "Enter");
  await expect(input(phone)).toHaveText("");
});

test("two people write to each other, and read what was seen in the input", async ({ browser }) => {
  const [one, two] = [await browser.newContext(), await browser.newContext()];
  const [annas, boriss] = [await open(one, anna), await open(two, boris)];
  await press(
    annas,
    "bring lamps",
    "Control+Shift+ArrowLeft",
    "Control+b",
    "End",
    " and `rope` for @bo",
  );
  // Enter chooses a name only while the list is open. Pressed too early it would send the
  // unfinished message.
  await expect(annas.getByRole("option", { name: "Boris" })).toBeVisible();
  await press(annas, "Enter", ":hedgehog");
  await expect(annas.getByRole("listbox", { name: "Search emoji" })).toBeVisible();
  await press(annas, "Tab", "Shift+Enter", "see the map", "Control+Shift+ArrowLeft", "Control+k");
  // The address is typed next, and without this wait it could replace the selected word "map" in
  // the message.
  await expect(annas.getByPlaceholder("https://…")).toBeFocused();
  await press(annas, "hikes.example", "Enter", "!", "Shift+Enter", "rain or shine", "Shift+Home");
  // ArrowRight drops the selection and ArrowDown steps out below the quote, so "Anna" becomes a
  // plain last line.
  await press(annas, "Quote", "ArrowRight", "ArrowDown", "Anna", "Enter");

  const text = "bring lamps and rope for @boris\u00a0🦔\nsee the map!\nrain or shineAnna";
  const entities = "bold 6 5,code 16 4,mention 25 6,textUrl 43 3,blockquote 48 13";
  await expect(message(boriss, "bring lamps")).toContainText(text);
  expect(await formats(boriss, "bring lamps")).toBe(entities);
  await expect(input(annas)).toHaveText("");

  // An edit changes what it touches.
  await press(annas, "ArrowUp");
  await expect(input(annas)).toContainText("bring lamps");
  await press(annas, " K.", "Enter");
  await expect(message(boriss, "bring lamps")).toContainText(`${text} K.`);
  // " K." is added behind the last format, so no offset may move and none may be lost on the way
  // through the editor.
  expect(await formats(boriss, "bring lamps")).toBe(entities);
});

test("no click, reload or closed tab takes what somebody writes", async ({ browser }) => {
  const [laptop, phone] = [await browser.newContext(), await browser.newContext()];
  const annas = await open(laptop, anna);
  await press(annas, "**half** a thou");
  await show(annas, "Garden");
  await expect(input(annas)).toHaveText("");
  await press(annas, "tulips");
  await show(annas, "Hikes");
  // Each chat keeps its own unsent text, and the asterisks come back as typed characters, not as
  // bold.
  await expect(input(annas)).toHaveText("**half** a thou");

  await press(annas, "ght");
  // Gives the last keys time to be saved. The test promises nothing for a page that goes away
  // sooner than this.
  await annas.waitForTimeout(200);
  await annas.reload();
  await show(annas, "Hikes");
  await expect(input(annas)).toHaveText("**half** a thought");
  await press(annas, " more");
  const elsewhere = await open(phone, anna, "Garden");
  await expect(input(elsewhere)).toHaveText("tulips");
  await show(elsewhere, "Hikes");
  await expect(input(elsewhere)).toHaveText("**half** a thought more");

  await press(annas, "!");
  await annas.waitForTimeout(200);
  await annas.close();
  // No user is passed: the context is still signed in, although its only page was closed.
  const again = await open(laptop);
  await expect(input(again)).toHaveText("**half** a thought more!");

  // Correcting an old message, or giving that up, brings the new one back.
  await press(again, "Control+a", "Backspace", "first", "Enter", "second");
  await message(again, "first").getByRole("button", { name: "Edit" }).click();
  await expect(input(again)).toHaveText("first");
  await press(again, " one", "Enter");
  await expect(message(again, "first one")).toBeVisible();
  await expect(input(again)).toHaveText("second");
  await message(again, "first").getByRole("button", { name: "Edit" }).click();
  await press(again, "!");
  await again.reload();
  // After a reload the input shows the new message, not the edit that was under way. The edit
  // isn't lost: choosing Edit again brings "first one!", so the two are stored apart.
  await show(again, "Hikes");
  await expect(input(again)).toHaveText("second");
  await message(again, "first").getByRole("button", { name: "Edit" }).click();
  await expect(input(again)).toHaveText("first one!");
  await press(again, "Escape");
  await again.getByRole("button", { name: "Discard" }).click();
  await expect(input(again)).toHaveText("second");
  await press(again, "Enter");
  await expect(input(again)).toHaveText("");
  // Whoever closes the page at once finds the text in the input too: better twice than never.
  await again.waitForTimeout(200);
  await again.reload();
  await show(again, "Hikes");
  await expect(message(again, "second")).toBeVisible();
  await expect(input(again)).toHaveText("");
});

test("what was to be sent later and is refused comes into the input after what is written there", async ({
  browser,
}) => {
  const { bundle } = await service.as(boris).sync.getUserState({});
  const hikes = bundle?.chats.find(({ title }) => title === "Hikes");
  await service.as(boris).timeline.scheduleMessage({
    timelineId: hikes?.timelineId,
    sendAtMs: BigInt(service.clock.now() + 60_000),
    text: { text: "See you there" },
  });
  const [page, other] = [
    await open(await browser.newContext(), boris),
    await open(await browser.newContext(), boris),
  ];
  await press(page, "On");
  const forbid = (...forbidden: ContentKind[]) =>
    service.as(anna).chat.updateChat({ chatId: hikes?.id, contentPolicy: { forbidden } });
  // The order matters: text is forbidden while the message falls due, so it is refused, and
  // allowed again before Enter, so that "On my way" can go out. Calling `forbid` with nothing
  // sends an empty list, which lifts the ban.
  await forbid(ContentKind.TEXT);
  service.clock.advance(60_000);
  await forbid();
  // Typed while the refused text may be arriving. It must continue "On" at the caret and not
  // follow the line that was added below.
  await press(page, " my way");
  await expect(input(other)).toHaveText("On my way\nSee you there");
  await press(page, "Enter");
  // Enter sends only what was written here. The refused text stays in the input on both devices as
  // the next message.
  for (const device of [page, other]) {
    await expect(message(device, "On my way")).toBeVisible();
    await expect(message(device, "See you there")).toHaveCount(0);
    await expect(input(device)).toHaveText("See you there");
  }
});

test("files go out in their order, with the text on the first, from the chat that they are for", async ({
  context,
}) => {
  const page = await open(context, anna);
  const files = ["one.txt", "two.txt"].map((name) => ({
    name,
    mimeType: "text/plain",
    buffer: Buffer.from(name),
  }));
  await page.locator("input[type=file]").nth(1).setInputFiles(files);
  await expect(input(page)).toBeFocused();
  // The paste event is built inside the page, because a `DataTransfer` with a file can't be passed
  // in from the test. It adds a third file by another way than the file input.
  await input(page).evaluate((field) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(["3"], "three.txt", { type: "text/plain" }));
    field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
  });
  await show(page, "Garden");
  await expect(page.getByText("one.txt")).toBeHidden();
  await show(page, "Hikes");
  await press(page, "the lists", "Enter");
  const sent = page.getByLabel("Messages").getByRole("listitem").filter({ hasText: ".txt" });
  // An array makes Playwright check the number and order of the items too. Regular expressions see
  // the text with its white space as it is, hence the optional blank.
  await expect(sent).toHaveText([/^the lists \[one/, /^ ?\[two/, /^ ?\[three/]);
  await expect(page.getByRole("button", { name: "Remove" })).toHaveCount(0);
});

const toLastWord = "Control+Shift+ArrowLeft";

test("the text does what fingers expect", async ({ context }) => {
  const page = await open(context, anna);
  // The keys are pressed in one input, followed by Enter. In the first case "it" is selected at
  // offset 3 and made bold, and " is" stays plain: "bold 3 2". In the undo case two steps back and
  // one forward amount to one step back, which removes the bold and keeps "a b".
  const cases: [what: string, keys: string[], text: string, formats: string][] = [
    [
      "goes on plain after bold",
      ["so it", toLastWord, "Control+b", "End", " is"],
      "so it is",
      "bold 3 2",
    ],
    ["and before it", ["go", "Control+a", "Control+b", "Home", "now "], "now go", "bold 4 2"],
    [
      "mends bold in bold",
      ["so if", toLastWord, "Control+b", "End", "Backspace", "t"],
      "so it",
      "bold 3 2",
    ],
    ["begins anew plain", ["old", "Control+a", "Control+i", "Control+a", "new"], "new", ""],
    [
      "crosses formats",
      ["a b c", toLastWord, "Control+b", "Control+a", "Control+u"],
      "a b c",
      "underline 0 5,bold 4 1",
    ],
    [
      "undoes and redoes",
      ["a b", "Control+a", "Control+b", "Control+z", "Control+z", "Control+y", "End", "c"],
      "a bc",
      "",
    ],
    [
      "leaves a quote by its empty last line",
      ["said", "Control+a", "Quote", "End", "Shift+Enter", "Shift+Enter", "plain"],
      "saidplain",
      "blockquote 0 4",
    ],
    [
      "keeps empty lines",
      ["a", "Shift+Enter", "Shift+Enter", "b", "ArrowUp", "Shift+Enter"],
      "a\n\n\nb",
      "",
    ],
    [
      "takes a mention away whole",
      ["to @bo", "Tab", "Backspace", "Backspace", "all"],
      "to all",
      "",
    ],
    [
      "cuts and pastes as it was",
      ["a secret", toLastWord, "Control+Shift+p", "Control+x", "Control+v", "!"],
      "a secret!",
      "spoiler 2 6",
    ],
  ];
  for (const [what, keys, text, expected] of cases) {
    await press(page, ...keys, "Enter");
    // The last item may still be the previous case's message until the text matches. Neighbouring
    // cases therefore need different texts, or the formats could be read from the wrong one.
    const sent = page.getByLabel("Messages").getByRole("listitem").last();
    await expect(sent.locator("span").first(), what).toHaveText(text);
    expect(await sent.getAttribute("data-entities"), what).toBe(expected);
  }
});

test("other keyboards: an input method confirms its word, and shortcuts keep their place", async ({
  context,
}) => {
  const page = await open(context, anna);
  // Playwright's keyboard has no input method, so composition goes through the DevTools protocol,
  // which ties this test to Chromium.
  const devtools = await context.newCDPSession(page);
  const key = (key: string, code: string, more: object) =>
    devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key, code, ...more });
  await press(page, "to ");
  const selection = { selectionStart: 2, selectionEnd: 2 };
  await devtools.send("Input.imeSetComposition", { text: "にほ", ...selection });
  // Browsers report key code 229 for a key that the input method is handling. This Enter must
  // confirm the word and not send the message.
  await key("Enter", "Enter", { windowsVirtualKeyCode: 229 });
  await devtools.send("Input.insertText", { text: "日本" });
  await expect(input(page)).toHaveText("to 日本");
  await press(page, "Control+a");
  // The Russian letter on the key of B, with Control.
  await key("и", "KeyB", { modifiers: 2 });
  await press(page, "Enter");
  await expect(message(page, "to 日本")).toBeVisible();
  expect(await formats(page, "to 日本")).toBe("bold 0 5");
  // Keyboards have a clipboard of their own.
  await devtools.send("Input.insertText", { text: "one\ntwo\n\nfour" });
  await press(page, "Enter");
  await expect(message(page, "four")).toContainText("one\ntwo\n\nfour", { useInnerText: true });
});

test("an edit that is refused goes on, and never becomes another message", async ({ context }) => {
  const page = await open(context, anna);
  const edit = () => message(page, "first").getByRole("button", { name: "Edit" }).click();
  await press(page, "first", "Enter");
  await edit();
  // Set after the edit was opened and just before Enter, so that it meets this very call.
  service.failNext(TimelineService.method.editMessage, { error: refuse("chat", "topicClosed") });
  await press(page, " one", "Enter");
  await expect(page.getByText("Action failed, try again")).toBeVisible();
  await expect(page.getByText("The topic is closed")).toBeVisible();
  await expect(input(page)).toHaveText("first one");
  await press(page, "Enter");
  await expect(message(page, "first one")).toHaveCount(1);
  // Since "first" also matches "first one", a count of one proves that the retry changed the old
  // message and didn't send a second.
  await expect(message(page, "first")).toHaveCount(1);

  // What else is being written stays where it is, and the change waits for its turn.
  await press(page, "second");
  await edit();
  service.failNext(TimelineService.method.editMessage, { delayMs: 300 });
  await press(page, "!", "Enter");
  await expect(page.getByText("Action failed, try again")).toHaveCount(2);
  // The edit fails 300 ms after Enter, when "second" is already back in the input. The refused
  // text must not overwrite it, and shows up only when Edit is chosen again.
  await expect(input(page)).toHaveText("second");
  await edit();
  await expect(input(page)).toHaveText("first one!");
});
