/*
 * Holds calls between two browsers, one for anna and one for boris, and judges them by what each
 * page receives and not just by what it shows. Each test gets a new service on which the two
 * already have a chat; openAs opens that chat and runs watchPeers before any call begins. That
 * script is lost with the document, so tests that reload a page register it again as an init
 * script first.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { idOf } from "../service/core/ids";
import type { TestService, TestUser } from "../service/testing";
import { openChatAs } from "./testing/app-page";
import { expectTalk, playsUnasked, receivedBy, test, watchPeers } from "./testing/callers";
import { send, startWithTwo } from "./testing/hikes";

/* People who talk to each other, each in a browser of their own. */

// What records a test counts as a press in its pages.
test.use({ trace: "off" });

let service: TestService;
let anna: TestUser;
let boris: TestUser;
test.beforeEach(async () => {
  ({ service, anna, boris } = await startWithTwo("Boris"));
  await service.as(anna).invite.requestDm({ userId: idOf(boris.id) });
});
test.afterEach(() => service.stop());

/** A page in which somebody looks at their chat with the other one. */
async function openAs(browser: Browser, user: TestUser, other: TestUser): Promise<Page> {
  // findChat builds a regular expression from this title: "Boris ." asks for a button that starts
  // with the name, a space and at least one more character.
  const page = await openChatAs(browser, service, user, `${other.name} .`);
  await page.evaluate(watchPeers);
  return page;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });

/**
 * The exact name keeps longer ones that contain the word from matching.
 */
const call = (page: Page) =>
  page.getByRole("main").getByRole("button", { name: "Call", exact: true }).click();
const leave = (page: Page, other: TestUser) =>
  page
    .getByRole("region", { name: other.name })
    .getByRole("button", { name: "Leave call" })
    .click();

test("somebody calls, the other one answers, and no lost line parts them", async ({
  openBrowser,
}) => {
  const [caller, called] = await Promise.all([
    openAs(await openBrowser(playsUnasked), anna, boris),
    openAs(await openBrowser(playsUnasked), boris, anna),
  ]);
  await call(caller);
  // Anna rings first, as the button to accept appears just while a call comes in.
  await button(called, "Accept").click();
  for (const page of [caller, called]) await button(page, "Camera").click();
  await expectTalk([caller, called]);

  // The talk is checked again after each break: first with anna's sockets dropped, then with the
  // whole service restarted.
  service.dropSockets(anna);
  await expectTalk([caller, called]);
  await service.restart();
  await expectTalk([caller, called]);

  await leave(called, anna);
  await leave(caller, boris);
  // One entry and not several: the lines that were lost in between must not have split the call in
  // two.
  await expect(caller.getByRole("main").getByText("Outgoing call")).toHaveCount(1);
  // Polled, because after leaving it may take a moment until the page has let go of everything.
  await expect.poll(() => leftOvers(caller)).toEqual({ deviceListeners: [], closedSockets: [] });
});

/** What still waits for new devices, and closed sockets: either would keep a whole room in memory. */
async function leftOvers(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  // getEventListeners belongs to the console of the developer tools and not to the page, so it is
  // there only with the command line API included.
  const { result: devices } = await devtools.send("Runtime.evaluate", {
    expression: "Object.keys(getEventListeners(navigator.mediaDevices))",
    includeCommandLineAPI: true,
    returnByValue: true,
  });
  // Asked for as a reference and not by value, since queryObjects needs the id of the prototype to
  // find the sockets made from it.
  const { result: prototype } = await devtools.send("Runtime.evaluate", {
    expression: "WebSocket.prototype",
  });
  // Garbage is collected first.
  const { objects } = await devtools.send("Runtime.queryObjects", {
    prototypeObjectId: prototype.objectId ?? "",
  });
  // Runs in the page on the array of sockets that was found. State 3 means closed, and the paths
  // show which sockets are still held.
  const { result: sockets } = await devtools.send("Runtime.callFunctionOn", {
    objectId: objects.objectId,
    functionDeclaration:
      "function () { return this.filter((socket) => socket.readyState === 3).map(({ url }) => new URL(url).pathname) }",
    returnByValue: true,
  });
  await devtools.detach();
  return { deviceListeners: devices.value, closedSockets: sockets.value };
}

/** Says now and then whether the page may play sound: to ask it would count as a press. */
function tellOfSound(): void {
  setInterval(() => {
    // A single running context is enough for "on": ["suspended", "running"] is on, ["suspended"]
    // is held back, and no context at all is off.
    const states = contexts.map(({ state }) => state);
    console.log(
      `sound ${states.includes("running") ? "on" : states.length > 0 ? "held back" : "off"}`,
    );
  }, 100);
}

test("whoever reloads is back in the call, and hears at the latest with the first press", async ({
  openBrowser,
}) => {
  const [stays, reloads] = await Promise.all([
    openAs(await openBrowser(playsUnasked), anna, boris),
    openAs(await openBrowser(), boris, anna),
  ]);
  await call(stays);
  await button(reloads, "Accept").click();
  await reloads.addInitScript(watchPeers);
  await reloads.reload();
  await expectTalk([stays, reloads], false);

  const says = (text: string) =>
    reloads.waitForEvent("console", (message) => message.text() === text);
  // Init scripts add up, so watchPeers from above runs again in this reload as well.
  await reloads.addInitScript(tellOfSound);
  await reloads.addInitScript(() => {
    // With the microphone refused, the page reports on its sound while it captures nothing itself.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new Error("no microphone"));
  });
  // The listening begins before the reload, and the reload waits just for the new document to
  // arrive, as the message may come before the page has finished loading.
  await Promise.all([says("sound held back"), reloads.reload({ waitUntil: "commit" })]);
  // Tab counts as a press but sets off no button, so it is the press alone that brings the sound.
  await Promise.all([says("sound on"), reloads.keyboard.press("Tab")]);
});

test("whoever was muted isn't heard after a reload", async ({ openBrowser }) => {
  const [hers, his] = await Promise.all([
    openAs(await openBrowser(playsUnasked), anna, boris),
    openAs(await openBrowser(playsUnasked), boris, anna),
  ]);
  await call(hers);
  await button(his, "Accept").click();
  // He must be heard before he mutes himself, or the silence later on would prove nothing.
  await expectTalk([hers], false);
  const switched = (name: string) =>
    his.getByRole("region", { name: anna.name }).getByRole("button", { name, exact: true });
  await switched("Mute").click();
  await expect(switched("Unmute")).toBeVisible();
  await his.addInitScript(watchPeers);
  await his.reload();
  // Waits until he receives again and so is back in the call; before that, silence from him would
  // be no wonder.
  await expectTalk([his], false);
  const { soundBytes } = await receivedBy(hers);
  await hers.waitForTimeout(1000);
  // The count of bytes must not have grown within the second, so nothing of his sound has arrived.
  expect((await receivedBy(hers)).soundBytes).toBe(soundBytes);
  await switched("Unmute").click();
  // Once he is unmuted she hears him again, which shows that the silence came from muting and not
  // from a dead line.
  await expectTalk([hers], false);
});

test("whoever mutes on the way into a call isn't heard there", async ({ openBrowser }) => {
  const [hers, his] = await Promise.all([
    openAs(await openBrowser(playsUnasked), anna, boris),
    openAs(await openBrowser(playsUnasked), boris, anna),
  ]);
  let letIn = () => {};
  // The function given to a Promise runs at once, so letIn is the real one before anything can
  // call it.
  const isLetIn = new Promise<void>((resolve) => {
    letIn = resolve;
  });
  await his.routeWebSocket(/\/rtc/, (page) => {
    const room = page.connectToServer();
    // Just what the server says is held back, while the page's own messages pass through. All of
    // it waits on the same promise and is therefore let go in the order in which it came.
    room.onMessage((message) => void isLetIn.then(() => page.send(message)));
  });
  await call(hers);
  await button(his, "Accept").click();
  // The button must be pressed while he is still on the way, which this text shows.
  await expect(his.getByText(/^Connecting/)).toBeVisible();
  const view = his.getByRole("region", { name: anna.name });
  await view.getByRole("button", { name: "Mute", exact: true }).click();
  letIn();
  await expectTalk([his], false);
  await expect(view.getByRole("button", { name: "Unmute", exact: true })).toBeVisible();
  // Zero since the beginning, not just no more than before: not even a first moment of his sound
  // may slip out.
  expect((await receivedBy(hers)).soundBytes).toBe(0);
});

test("what comes in below a call waits for its reader", async ({ openBrowser }) => {
  const hers = await openAs(await openBrowser(playsUnasked), anna, boris);
  // The chat was already asked for before the test; this is for the id of its timeline, to which
  // boris writes.
  const { chat } = await service.as(anna).invite.requestDm({ userId: idOf(boris.id) });
  const marks = () => service.calls(TimelineService.method.markRead).length;
  await call(hers);
  // The list of messages is still in the page below the call, but inert, so nobody can be reading
  // it.
  await expect(hers.locator("[inert] [data-message-list]")).toHaveCount(1);
  await send(service, boris, chat?.timelineId as Uuid, { text: { text: "I can't talk now" } });
  // The pauses give a mark that comes too early the time to show itself, once on arrival and once
  // after the mouse has moved.
  await hers.waitForTimeout(1000);
  await hers.mouse.move(200, 200);
  await hers.waitForTimeout(1000);
  expect(marks()).toBe(0);
  // Only Back leads out of it: with Escape somebody would close the chat below unseen.
  await hers.keyboard.press("Escape");
  await expect(hers.locator("[inert] [data-message-list]")).toHaveCount(1);
  await hers.goBack();
  await hers.mouse.move(600, 300);
  // With the call out of the way and the mouse moving again, the message counts as read, and is
  // marked a single time.
  await expect.poll(marks).toBe(1);
});
