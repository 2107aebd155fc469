/*
 * Places calls between two signed-in users and checks what rings, what the pages say, and which
 * entries the chat keeps. Before each test a fresh service, a direct chat and three open pages are
 * put into shared variables, which the helpers and tests then read. The tests act through buttons
 * where the page itself is in question, and through the service where a second party only has to
 * be present. Who is in a call is asked of the service, so a page can't vouch for itself.
 */
import { expect, type Locator, type Page } from "@playwright/test";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { idOf, idText } from "../service/core/ids";
import type { TestService, TestUser } from "../service/testing";
import { chatButton, openChatAs } from "./testing/app-page";
import { test } from "./testing/callers";
import { createGroup, startWithTwo } from "./testing/hikes";

/* Anna calls Boris, who has two tabs. Each has a browser of their own. */

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chat: Chat;
/**
 * The last two are tabs of one browser context and share its storage, while hers is in a browser
 * apart.
 */
let pages: { hers: Page; his: Page; hisOther: Page };
test.beforeEach(async ({ openBrowser }) => {
  ({ service, anna, boris } = await startWithTwo("Boris"));
  chat = (await service.as(anna).invite.requestDm({ userId: idOf(boris.id) })).chat as Chat;
  const [hers, his] = await Promise.all([
    openBrowser().then((browser) => openChatAs(browser, service, anna, "Boris .+")),
    openBrowser().then((browser) => openChatAs(browser, service, boris, "Anna .+")),
  ]);
  // A page of the same context shares cookies and local storage with the first, so no second
  // sign-in is made for this tab.
  const hisOther = await his.context().newPage();
  await hisOther.goto(his.url());
  await expect(hisOther.locator("[data-message-list]")).toBeVisible();
  pages = { hers, his, hisOther };
});
test.afterEach(() => service.stop());

/**
 * Exact, because a name otherwise matches as part of a longer one: "Call" would also find "Join
 * call". Taking a Locator lets a search stay within one dialog or region.
 */
const button = (page: Page | Locator, name: string) =>
  page.getByRole("button", { name, exact: true });
const call = (page: Page) => button(page.getByRole("main"), "Call").click();
const question = (page: Page) => page.getByRole("alertdialog");
const calling = (page: Page) => page.getByText("Calling…");
/** Ends the call that the page takes part in. */
const hangUp = (page: Page) => button(page, "Leave call").last();
const toasts = (page: Page, text: string) => page.locator("[data-sonner-toast]", { hasText: text });

/** A slow machine may take longer for the press than what it brings stays. */
const saysOn = (page: Page, text: string, press: Promise<unknown>) =>
  Promise.all([expect(toasts(page, text)).toBeVisible(), press]);

/**
 * Takes the bold texts that end in " call", as in "Missed call". Compared with a list, they must
 * agree in number and order, so a surplus entry fails too.
 */
const entriesOf = (page: Page) => page.locator("[data-message-list] b", { hasText: / call$/ });

/**
 * Whoever isn't Anna is listed as Boris, and nobody is merged: a user with two places in the call
 * would show twice. Sorting makes the order of joining irrelevant.
 */
const rosterOf = async (chatId: Uuid | undefined) =>
  (await service.as(anna).sync.getChatState({ chatId })).callParticipants
    .map(({ userId }) => (idText(userId) === anna.id ? "Anna" : "Boris"))
    .sort();

test("a call rings in every tab until one answers, and stays where the user was last", async () => {
  const { hers, his, hisOther } = pages;
  await call(hers);
  await expect(calling(hers)).toBeVisible();
  await expect(question(his)).toContainText("Anna");
  // Answered in the second tab, so that the first has to learn of it from elsewhere and close its
  // own question.
  await button(question(hisOther), "Accept").click();
  await expect(question(his)).toBeHidden();
  await expect(calling(hers)).toBeHidden();

  // At once, while the room still connects.
  await hisOther.reload();
  await expect(hangUp(hisOther)).toBeVisible();
  // Joining in the first tab takes the call away from the second. The roster must then still name
  // Boris once, not once per tab.
  await button(his.getByRole("main"), "Join call").click();
  await expect(hangUp(his)).toBeVisible();
  await expect(hangUp(hisOther)).toBeHidden();
  expect(await rosterOf(chat.id)).toEqual(["Anna", "Boris"]);

  await hangUp(hers).click();
  await expect(hangUp(hers)).toBeHidden();
  await expect(hangUp(his)).toBeVisible();
  // Who stays doesn't ring at who has gone.
  await hers.waitForTimeout(1000);
  // A check for something hidden passes at once when nothing is there, so the second of waiting
  // before it gives a late ring its chance.
  await expect(question(hers)).toBeHidden();
  await hangUp(his).click();
  for (const page of [hers, his, hisOther]) {
    await expect(entriesOf(page)).toHaveText([/^(Outgoing|Incoming) call$/]);
    await expect(page.locator("[data-sonner-toast]")).toHaveCount(0);
  }
});

test("a call that comes to nothing says why, and leaves one entry", async () => {
  const { hers, his, hisOther } = pages;
  // Entries stay in the chat, so the lists grow with each call. After the third, hers is Declined,
  // Cancelled, Outgoing and his is Declined, Missed, Incoming.
  const entries = { hers: [] as string[], his: [] as string[] };
  const expectEntry = async (own: string, others = own) => {
    entries.hers.push(own);
    entries.his.push(others);
    await expect(entriesOf(hers)).toHaveText(entries.hers);
    await expect(entriesOf(his)).toHaveText(entries.his);
    for (const page of [his, hisOther]) await expect(question(page)).toBeHidden();
  };
  await call(hers);
  await saysOn(hers, "Call declined", button(question(his), "Decline").click());
  await expectEntry("Declined call");

  await call(hers);
  // The cancel waits for the ring, so that what is tested is a call withdrawn from somebody who
  // was already asked.
  await expect(question(his)).toBeVisible();
  await button(hers, "Cancel").click();
  await expectEntry("Cancelled call", "Missed call");

  // Boris joins the call of a group without any page. The same press of "Decline" that gave "Call
  // declined" above now gives "Busy".
  const { chatId } = await createGroup(service, [anna, boris], "Hikes", "our_hikes");
  const { call: other } = await service.as(boris).sync.getChatState({ chatId });
  await service.as(boris).call.joinCall({ callId: other?.id });
  await call(hers);
  await saysOn(hers, "Busy", button(question(hisOther), "Decline").click());
  await expectEntry("Outgoing call", "Incoming call");

  await hers.clock.install();
  await call(hers);
  await expect(question(his)).toBeVisible();
  // Her page counts the time itself, from when it knows that it rings.
  await expect(calling(hers)).toBeVisible();
  // Service and page keep separate clocks, so both are moved by the same 45 seconds.
  service.clock.advance(45_000);
  await hers.clock.fastForward(45_000);
  await expect(toasts(hers, "No answer")).toBeVisible();
  await expectEntry("Missed call");
});

test("who is removed from a call hears it once", async () => {
  const { his } = pages;
  const { chatId } = await createGroup(service, [anna, boris], "Hikes", "our_hikes");
  const { callId } = (await service.as(anna).sync.getChatState({ chatId })).chat ?? {};
  await chatButton(his, "Hikes .+").click();
  await service.as(anna).call.joinCall({ callId });
  await button(his.getByRole("main"), "Join call").click();
  await expect(hangUp(his)).toBeVisible();
  // She has no page there, and would have left by now on a slow machine.
  await service.as(anna).call.joinCall({ callId });
  const removal = { callId, userId: idOf(boris.id), kick: true };
  const text = "You were removed from the call";
  await saysOn(his, text, service.as(anna).call.manageParticipant(removal));
  await expect(hangUp(his)).toBeHidden();
  // The room and the roster both tell of it.
  await his.waitForTimeout(1000);
  // None is fine as well as one: the toast was seen above and may have faded since.
  expect(await toasts(his, text).count()).toBeLessThan(2);
});

test("whoever accepts after an update is in the call, though the page has to begin anew for it", async () => {
  const { hers, hisOther } = pages;
  let isReplaced = true;
  // Stands in for an update that removed the old script: requests for it fail until the page is
  // loaded anew. The reload below makes the page start under this rule.
  await hisOther.route(/live-room/, (route) =>
    isReplaced ? route.fulfill({ status: 404 }) : route.continue(),
  );
  await hisOther.reload();
  await call(hers);
  const accept = button(question(hisOther), "Accept");
  await expect(accept).toBeVisible();
  // Listens only after the reload above, whose own navigation would otherwise lift the block too
  // early.
  hisOther.on("request", (request) => {
    if (request.isNavigationRequest()) isReplaced = false;
  });
  await accept.click();
  await hisOther.waitForEvent("load");
  // Nothing is pressed after the load, so the acceptance itself has to outlast it.
  await expect(hangUp(hisOther)).toBeVisible();
  await expect(calling(hers)).toBeHidden();
  await expect(question(hisOther)).toBeHidden();
  expect(await rosterOf(chat.id)).toEqual(["Anna", "Boris"]);
});

test("a call that rings takes no letter, and one that is accepted is in no recording", async () => {
  const { hers, his } = pages;
  const input = his.getByTestId("composer-input");
  await input.press("a");
  await call(hers);
  const words = " lamp stands in the hall";
  // These 24 characters take about 2.4 seconds, so the call can arrive in their midst. A question
  // that took the focus would swallow letters, and a space could press its button.
  await input.pressSequentially(words, { delay: 100 });
  await expect(question(his)).toBeVisible();
  await expect(input).toHaveText(`a${words}`);
  await button(question(his), "Decline").click();

  await input.fill("");
  await button(his, "Record a voice message").press("Enter");
  // Waits until a second has been counted, so that a recording is surely running when the call
  // comes.
  await expect(his.getByRole("timer")).toHaveText(/0:01/);
  await call(hers);
  await button(question(his), "Accept").click();
  await hangUp(his).click();
  await expect(button(his, "Record again")).toBeVisible();
});
