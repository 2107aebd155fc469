/*
 * Sends what isn't plain text from the composer's dev page and checks that it arrives as it was
 * meant. Anna acts in one browser; the result is read in Boris's browser, in her own, or through
 * `newest`, which asks the service as Boris. Each test starts with a fresh service and two chats:
 * Hikes, which both are in, and Garden, which is Anna's alone and serves for switching away.
 * `open` signs a user in and shows Hikes, so tests begin with the composer ready there.
 */
import { type BrowserContext, expect, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import sharp from "sharp";
import { minuteMs } from "@/lib/durations";
import { Refusal } from "../service/core/refusals";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { randomUuid, uuidFromString, uuidToString } from "../src/schema/ids";
import { test } from "./testing/test";

/* What is sent besides text: recordings, polls, lists, messages for later, a bot's words. */

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let hikes: Chat;

// Playwright applies these to contexts made with `browser.newContext()` as well, which the tests
// here use.
test.use({ contextOptions: { reducedMotion: "reduce" }, locale: "en-GB" });
test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  hikes = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: hikes.id });
  await service.as(anna).chat.createChat({ kind: ChatKind.GROUP, title: "Garden" });
});
test.afterEach(() => service.stop());

async function open(context: BrowserContext, user: TestUser): Promise<Page> {
  const page = await context.newPage();
  await page.goto(new URL("dev/composer.html", service.url).href);
  await page.getByLabel("Email").fill(user.email);
  await page.getByLabel("Password").fill(user.password);
  await page.getByRole("button", { name: "Sign in" }).click();
  await show(page, "Hikes");
  return page;
}

/**
 * The name is exact, as Playwright would otherwise accept any button that has it as a part.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const input = (page: Page) => page.getByTestId("composer-input");
const show = (page: Page, chat: string) => button(page, chat).click();
const message = (page: Page, text: string) =>
  page.getByLabel("Messages").getByRole("listitem").filter({ hasText: text });

/** The newest message as Boris gets it, with its file. */
async function newest() {
  const { timeline, media } = service.as(boris);
  const { bundle, ...history } = await timeline.getHistory({
    timelineId: hikes.timelineId,
    direction: 1,
  });
  const message = history.messages.at(-1);
  // Ids are objects, and two equal ones needn't be the same object, so they are compared as
  // strings.
  const file = bundle?.files.find(
    ({ id }) => uuidToString(id) === uuidToString(message?.fileIds[0]),
  );
  const request = { fileId: file?.id, accessToken: file?.accessToken, kind: "original" };
  return {
    ...history,
    message,
    file,
    // The address is asked for only when a test calls this, so polls and lists, which have no
    // file, need none.
    address: async () => (await media.getDownloadURL(request)).url,
  };
}

/** Plays a file to its end in the page and tells how long that took. */
const play = (page: Page, address: string) =>
  page.evaluate(async (source) => {
    const video = document.createElement("video");
    video.src = source;
    // The handlers are set before playing starts, so that neither the end nor an error is missed.
    // A file that can't be decoded fails the test with the browser's own words.
    const ended = new Promise((resolve, reject) => {
      video.onended = resolve;
      video.onerror = () => reject(new Error(video.error?.message));
    });
    await video.play();
    await ended;
    // At the end `currentTime` is how far the file really played, whatever length it claims. A
    // recording without a picture has a width of 0.
    return { seconds: video.currentTime, width: video.videoWidth };
  }, address);

test("a voice message and a round video reach the other and play", async ({ browser }) => {
  const [annas, boriss] = [
    await open(await browser.newContext(), anna),
    await open(await browser.newContext(), boris),
  ];
  // From the keyboard Enter starts recording at once, while a click with the mouse, further down,
  // switches to video.
  await button(annas, "Record a voice message").press("Enter");
  await expect(annas.getByRole("timer")).toHaveText(/0:0[2-9]/);
  // Escape ends the recording but keeps it: focus goes to "Send".
  await annas.keyboard.press("Escape");
  await expect(button(annas, "Send")).toBeFocused();
  await show(annas, "Garden");
  // The recording belongs to Hikes, so Garden's composer offers to make a new one. Back in Hikes
  // it still waits to be sent.
  await expect(button(annas, "Record a voice message")).toBeVisible();
  await show(annas, "Hikes");
  // Only the next upload is refused. The recording has to outlast that, so it can be played and
  // then sent by the same button.
  service.failNext(MediaService.method.initUpload, { error: new Refusal(7, "no") });
  await button(annas, "Send").click();
  await expect(annas.getByText("Couldn't send the message.")).toBeVisible();
  await button(annas, "Play").click();
  await button(annas, "Send").click();
  await expect(input(annas)).toBeFocused();
  await expect(message(boriss, "voice-")).toBeVisible();
  const voice = await newest();
  expect(voice.file).toMatchObject({ mime: "audio/webm", audio: { isVoice: true } });
  expect(voice.file?.audio?.waveform).toHaveLength(40);
  // The timer had reached 0:02 before the end; the lower limit allows for a late start.
  expect((await play(boriss, await voice.address())).seconds).toBeGreaterThan(1.5);

  await button(annas, "Record a voice message").click();
  // The button has changed its kind after the click. Holding it down records, and letting go sends
  // at once, with no "Send" in between.
  await button(annas, "Record a video message").hover();
  await annas.mouse.down();
  await expect(annas.getByRole("timer")).toHaveText(/0:0[2-9]/);
  await annas.mouse.up();
  await expect(message(boriss, "video-note-")).toBeVisible();
  const note = await newest();
  expect(note.file?.video?.isRound).toBe(true);
  expect((await play(boriss, await note.address())).width).toBe(384);
});

test("a message for later arrives by itself, a poll and a list at once", async ({ browser }) => {
  const annas = await open(await browser.newContext(), anna);
  const boriss = await open(await browser.newContext(), boris);
  await input(annas).pressSequentially("bring lamps");
  await button(annas, "Send").click({ button: "right" });
  // The button's name goes on with the chosen time, which differs from run to run, so only its
  // start is matched.
  const schedule = annas.getByRole("button", { name: /^Schedule — / });
  // A phone on its side has no room for the whole month.
  await annas.setViewportSize({ width: 844, height: 390 });
  await expect(schedule).toBeInViewport({ ratio: 1 });
  await annas.setViewportSize({ width: 1280, height: 720 });
  await schedule.click();
  await expect(input(annas)).toHaveText("");
  await expect(button(annas, "Scheduled messages")).toBeVisible();
  await expect(message(boriss, "bring lamps")).toBeHidden();
  // The service's clock is moved instead of waiting. 65 minutes have to reach past the time that
  // was offered, since the test takes it unchanged.
  service.clock.advance(65 * minuteMs);
  await expect(message(boriss, "bring lamps")).toBeVisible();

  const create = async (entry: string, texts: readonly string[]) => {
    await button(annas, "Attach").click();
    await annas.getByRole("menuitem", { name: entry }).click();
    const fields = annas.getByRole("dialog").getByRole("textbox");
    // Texts go into the fields in order: first the question or title, then the answers or items.
    for (const [index, text] of texts.entries()) await fields.nth(index).fill(text);
    await button(annas, "Create").click();
    await expect(annas.getByRole("dialog")).toBeHidden();
  };
  await create("Poll", ["When?", "at six", "at seven"]);
  await create("Checklist", ["To bring", "lamps"]);
  // The list was sent last, so the poll is looked for only once the list is there.
  await expect.poll(async () => (await newest()).todos.length).toBe(1);
  const { polls, todos } = await newest();
  expect(polls).toMatchObject([{ question: { text: "When?" }, publicVoters: false }]);
  expect(todos).toMatchObject([
    { title: { text: "To bring" }, items: [{ title: { text: "lamps" } }] },
  ]);
});

test("a bot's keyboard speaks for the user until they hide it or the bot changes it", async ({
  browser,
}) => {
  // Boris is made a bot right in the service's tables, after he has joined the group as a person.
  service.engine.transact(({ tables }) => {
    const user = tables.users.get(boris.id);
    if (user) tables.users.put({ ...user, kind: UserKind.BOT });
  });
  const offer = (...buttons: string[]) =>
    service.as(boris).timeline.sendMessage({
      target: { to: { case: "timelineId", value: hikes.timelineId as Uuid } },
      randomId: uuidFromString(randomUuid()),
      text: { text: "Choose" },
      replyKeyboard: { rows: [{ buttons }] },
    });
  await offer("Yes", "No");
  const page = await open(await browser.newContext(), anna);
  await input(page).pressSequentially("unsent");
  // The button sends its own text as Anna's message and leaves alone what she has typed so far.
  await button(page, "Yes").click();
  await expect(message(page, "Yes")).toBeVisible();
  await expect(input(page)).toHaveText("unsent");
  await button(page, "Hide bot keyboard").click();
  await page.reload();
  // After the reload no chat is chosen yet, and the keyboard's state shows only in its own chat.
  await show(page, "Hikes");
  await expect(button(page, "Show bot keyboard")).toBeVisible();
  await expect(button(page, "Yes")).toBeHidden();
  // The same question with another set of buttons is a new keyboard, so the one hidden before
  // doesn't keep it hidden.
  await offer("Yes", "No", "Maybe");
  await expect(button(page, "Maybe")).toBeVisible();
});

test("an edited photo goes out as it was framed, with the words typed next", async ({
  browser,
}) => {
  const page = await open(await browser.newContext(), anna);
  const picture = { create: { width: 300, height: 200, channels: 3 as const, background: "red" } };
  const buffer = await sharp(picture).png().toBuffer();
  const file = { name: "red.png", mimeType: "image/png", buffer };
  // The input is filled directly, which needs no file dialog of the system.
  await page.locator('input[accept="image/*,video/*"]').setInputFiles(file);
  const edit = async (tool: string) => {
    await button(page, tool).click();
    await button(page, "Done").click();
    // The dialog has to be gone before the next step, as it would lie over the card and the input.
    await expect(page.getByRole("dialog")).toBeHidden();
  };
  await edit("1:1");
  // Once more, from its card.
  await page.locator('[data-slot="composer"] li').first().getByRole("button").first().click();
  await edit("2:3");
  // Focus is back in the input without a click, so the words typed next become the photo's
  // caption.
  await expect(input(page)).toBeFocused();
  await page.keyboard.type("sunset");
  await page.keyboard.press("Enter");
  await expect(message(page, "red.png")).toContainText("sunset");
  // The last framing counts: at 2:3 the full height of 200 gives a width of 200 × 2 / 3, rounded
  // to 133. The square of the first edit would have been 200 wide.
  await expect
    .poll(async () => (await newest()).file?.image)
    .toMatchObject({ width: 133, height: 200 });
});
