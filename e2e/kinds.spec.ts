/*
 * Checks in the browser how special kinds of messages behave: polls and to-do lists, voice
 * messages, pictures, forwarded messages and invitations. Before each test a fresh service is set
 * up with Anna, Boris and their chat "Hikes". The tests write messages straight to the service,
 * mostly as Boris, and then open the chat as Anna to act on them. Message ids returned by the
 * writing helpers lead to the right message on the page. The helpers read the shared variables
 * when they are called, so reassigning the timeline redirects later messages.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { refuse } from "../service/core/refusals";
import { voice } from "../service/seed/sounds";
import type { TestService, TestUser } from "../service/testing";
import { randomUuid, uuidFromString } from "../src/schema/ids";
import { messageOf, openChatAs } from "./testing/app-page";
import { type Content, createGroup, meetInHikes, send } from "./testing/hikes";
import { storeFile, storePhoto } from "./testing/stored-file";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let timelineId: Uuid;

test.beforeEach(async () => {
  // The parentheses are needed: a line that starts with a brace would be read as a block, not as
  // an assignment to the variables above.
  ({ service, anna, boris, timelineId } = await meetInHikes());
});
test.afterEach(() => service.stop());

/** Gives the message's id. */
const write = (by: TestUser, content: Content) => send(service, by, timelineId, content);

const open = (browser: Browser, user: TestUser) => openChatAs(browser, service, user, "Hikes");

test("two people vote and tick, and each sees at once what the other does", async ({ browser }) => {
  const options = [{ text: "Lake" }, { text: "Hill" }];
  const pollId = await write(boris, {
    poll: { question: { text: "Where to?" }, options, publicVoters: true },
  });
  // Boris owns the list, so Anna can add her item below only because others may append.
  const todoId = await write(boris, {
    todo: {
      title: { text: "Bags" },
      items: [{ text: "Tea" }],
      othersCanAppend: true,
      othersCanComplete: true,
    },
  });
  // The first page is Anna's, "own" is that of Boris, who wrote both messages.
  const [page, own] = await Promise.all([open(browser, anna), open(browser, boris)]);
  const [poll, todo] = [messageOf(page, pollId), messageOf(page, todoId)];

  await poll.getByRole("button", { name: "Hill" }).click();
  // One vote out of one is 100%; the vote of Boris then brings the total to two.
  await expect(poll).toContainText("100%");
  await expect(messageOf(own, pollId)).toContainText("1 vote");
  await messageOf(own, pollId).getByRole("button", { name: "Lake" }).click();
  await expect(poll).toContainText("2 votes");
  await own.getByRole("button", { name: "Show answers" }).click();
  // The list needs exactly these two entries in this order. Boris comes first although he voted
  // later, which fits the order of the options: he chose Lake, Anna chose Hill.
  await expect(own.getByRole("dialog").getByRole("listitem")).toHaveText([/Boris/, /Anna/]);
  await own.keyboard.press("Escape");
  await messageOf(own, pollId).getByRole("button", { name: "Close poll" }).click();
  await expect(poll).toContainText("Poll closed");

  await todo.getByRole("button", { name: "Add item" }).click();
  // The keys go to whatever has the focus, so this works only if the press on the button put the
  // focus into the new item's field.
  await page.keyboard.type("Map");
  await page.keyboard.press("Enter");
  // It got the focus by that key, which doesn't press it.
  await expect(todo.getByRole("button", { name: "Add item" })).toBeFocused();
  await messageOf(own, todoId).getByRole("button", { name: "Map" }).click();
  // Tea was there from the start and Map was added, so ticking Map makes one of two.
  await expect(todo).toContainText("Done 1 of 2");
  await expect(todo.getByRole("button", { name: "Map" })).toHaveAttribute("data-todo-done", "1");
});

/** A voice message of eight seconds. */
async function speak(by: TestUser): Promise<bigint> {
  // Duration and waveform come from the same call as the bytes, so what the message says about the
  // sound fits the file.
  const { bytes, durationSeconds, waveform } = voice(8);
  const audio = { durationSeconds, waveform, isVoice: true };
  const described = { fileName: "voice.wav", mime: "audio/wav", audio };
  return write(by, { files: [await storeFile(service, by, Buffer.from(bytes), described)] });
}

test("one recording plays at a time, follows from chat to chat, and falls silent at the end of the session", async ({
  browser,
}) => {
  // The calls are awaited one after the other, so the first recording is also the earlier message.
  const [first, second] = [await speak(boris), await speak(boris)];
  // The writing helper sends to the shared timeline. It points to "Films" for one message and is
  // then set back, so that anything written later goes to "Hikes" again.
  const elsewhere = timelineId;
  ({ timelineId } = await createGroup(service, [boris, anna], "Films", "our_films"));
  await write(boris, { text: { text: "On Friday?" } });
  timelineId = elsewhere;
  const page = await open(browser, anna);
  // Keeps every media element that starts to play from here on, including any that was never put
  // into the document and that no selector would find. It has to run before the first press on
  // Play, and it lasts as long as the document isn't reloaded.
  await page.evaluate(() => {
    const media = new Set<HTMLMediaElement>();
    const { play } = HTMLMediaElement.prototype;
    // A plain function rather than an arrow, as the element that plays arrives as "this".
    HTMLMediaElement.prototype.play = function () {
      media.add(this);
      return play.call(this);
    };
    // Gives the playback rate of each element that isn't paused, so the length tells how many
    // sound and the values how fast.
    const sounding = () => [...media].filter((one) => !one.paused).map((one) => one.playbackRate);
    Object.assign(window, { sounding });
  });
  const sounding = () =>
    page.evaluate(() => (window as unknown as { sounding: () => number[] }).sounding());
  // Searches inside one message, since both recordings have buttons of the same name.
  const control = (msgId: bigint, name: string) =>
    messageOf(page, msgId).getByRole("button", { name, exact: true });

  await control(first, "Play").click();
  await expect(control(first, "Pause")).toBeVisible();
  // At its end it waits at the start.
  const wave = messageOf(page, first).getByRole("slider");
  // Jumps far ahead on the slider, so that the recording runs out soon instead of after its eight
  // seconds.
  await wave.click({ position: { x: 185, y: 10 } });
  await expect(control(first, "Play")).toBeVisible();
  await expect(page.getByRole("button", { name: "Voice message 0:00" })).toBeVisible();
  await control(first, "Play").click();
  await expect(control(first, "Pause")).toBeVisible();
  // The button shows the current speed and moves on to the next, here from 1x to 1.5x. The second
  // recording takes that speed over below.
  await control(first, "1x").click();
  await control(second, "Play").click();
  await expect(control(first, "Play")).toBeVisible();
  await expect(control(second, "1.5x")).toBeVisible();
  // A single entry proves that the first recording has really stopped, beyond its button saying
  // so.
  expect(await sounding()).toEqual([1.5]);

  await page
    .getByRole("region", { name: "Ulmera" })
    .getByRole("button", { name: /^Films/ })
    .click();
  await expect(page.getByText("On Friday?").last()).toBeVisible();
  // This button is still there while "Films" is open, and it leads back to the message that plays.
  await page.getByRole("button", { name: /^Voice message/ }).click();
  await expect(messageOf(page, second)).toHaveAttribute("data-active", "");

  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("button", { name: "Sign Out" }).click();
  // A second button of the same name confirms the first, hence the index.
  await page.getByRole("button", { name: "Sign Out" }).nth(1).click();
  await expect(page.getByLabel("Password", { exact: true })).toBeVisible();
  // The function put on the window is still there, so signing out can't have silenced the sound by
  // reloading the page.
  expect(await sounding()).toEqual([]);
});

test("pictures open over the window, one step for each key, and begin whole", async ({
  browser,
}) => {
  // The shared id joins three separate messages into one group, which the viewer counts through as
  // "2 / 3".
  const groupedId = uuidFromString(randomUuid());
  for (const colour of ["teal", "orange", "purple"]) {
    const photo = await storePhoto(service, boris, { width: 300, height: 200 }, colour);
    await write(boris, { groupedId, files: [photo] });
  }
  const page = await open(browser, anna);
  await page.getByRole("button", { name: "Open photo.jpg" }).nth(1).click();
  const viewer = page.getByRole("dialog");
  const picture = viewer.getByRole("img", { name: "photo.jpg" });
  await expect(viewer).toContainText("2 / 3");
  await page.keyboard.press("ArrowRight");
  await expect(viewer).toContainText("3 / 3");
  await page.keyboard.press("ArrowRight");
  // After the last picture comes the first again. One step for each key: a key handled twice would
  // show another number.
  await expect(viewer).toContainText("1 / 3");

  await expect(picture).toBeVisible();
  await picture.hover();
  // The wheel acts where the pointer is, hence the hover before it. A negative value scrolls up,
  // which enlarges.
  await page.mouse.wheel(0, -400);
  await expect(viewer).toContainText("Zoom: 160%");
  const left = async () => (await picture.boundingBox())?.x ?? 0;
  // Once it stands still.
  await picture.hover();
  // Hovering puts the pointer on the middle of the picture. The drag ends at 700 and the picture
  // is expected to move by 60, so its middle has to lie at 640. Another window width would change
  // that number.
  const before = await left();
  await page.mouse.down();
  await page.mouse.move(700, 400);
  await page.mouse.up();
  expect(Math.round((await left()) - before)).toBe(60);
  // Going back from the first picture wraps round to the third, which starts without the zoom of
  // the one before.
  await page.keyboard.press("ArrowLeft");
  await expect(viewer).toContainText("3 / 3");
  await expect(viewer).not.toContainText("Zoom");
  await page.keyboard.press("Escape");
  await expect(viewer).toHaveCount(0);

  await page.getByRole("button", { name: "Open photo.jpg" }).first().click();
  await expect(viewer).toBeVisible();
  // Going back closes the viewer and stays in the chat, as the message list below shows.
  await page.goBack();
  await expect(viewer).toHaveCount(0);
  await expect(page.locator("[data-message-list]")).toBeVisible();
});

test("selected messages go to another chat, and stay selected while they can't", async ({
  browser,
}) => {
  const first = await write(boris, { text: { text: "Meet at the bridge" } });
  const second = await write(boris, { text: { text: "At nine" } });
  await createGroup(service, [boris, anna], "Films", "our_films");
  const page = await open(browser, anna);
  await page.getByTestId("chat-actions").click();
  await page.getByRole("menuitem", { name: "Select messages" }).click();
  // Picked in reverse on purpose of the check at the end: the copies arrive in the order of the
  // chat, not in that of the clicks.
  await messageOf(page, second).click();
  await messageOf(page, first).click();
  await page.getByRole("button", { name: "Forward" }).click();
  await page.getByRole("combobox", { name: "Search chats" }).fill("film");

  // Fails the next forwarding call alone, so it has to be set before Enter is pressed. The second
  // Enter then gets through.
  service.failNext(TimelineService.method.forwardMessages, { error: refuse("chat", "banned") });
  await page.keyboard.press("Enter");
  await expect(page.getByText("Couldn't forward")).toBeVisible();
  // The search text is kept after the failure, so pressing Enter again aims at the same chat.
  await expect(page.getByRole("combobox")).toHaveValue("film");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(page.getByText("2 selected")).toHaveCount(0);
  const card = page.getByRole("listitem").filter({ hasText: "Forwarded to “Films”" });
  await expect(card).toContainText("Boris: Meet at the bridge");
  // The card quotes the earlier message and counts the other one.
  await expect(card).toContainText("+1");
  await card.getByRole("button", { name: "Open" }).click();
  await expect(page.getByRole("heading", { name: "Films" })).toBeVisible();
  // A list of texts demands exactly two messages, in this order.
  await expect(page.locator("[data-middle-message-id]")).toContainText([
    "Meet at the bridge",
    "At nine",
  ]);
});

test("an invitation in a message lets people in from there", async ({ browser }) => {
  const { chat } = await service
    .as(boris)
    .chat.createChat({ kind: ChatKind.GROUP, title: "Secret lakes" });
  const { invite } = await service.as(boris).invite.createChatLink({ chatId: chat?.id });
  // The kind decides which value is present, so the case is checked before the secret is read.
  const secret = invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  const msgId = await write(boris, { text: { text: `${service.url}+${secret}` } });
  // Anna is a member of "Hikes", but Boris created "Secret lakes" without her.
  const page: Page = await open(browser, anna);
  const message = messageOf(page, msgId);
  await expect(message).toContainText("Secret lakes");
  // The message shows the chat's title in place of the bare address.
  await expect(message).not.toContainText("http");
  await message.getByRole("button", { name: "Join" }).click();
  await expect(page.getByRole("heading", { name: "Secret lakes" })).toBeVisible();
});
