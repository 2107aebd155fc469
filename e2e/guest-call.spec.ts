/*
 * Checks calls between Anna, who is signed in to the app, and people who open the call's link. The
 * set-up lets guests into the call, makes the link and keeps both its address and its id, with
 * which a test later takes it back. Sound is judged by the bytes that arrive at a page, so
 * watchPeers has to be in place before that page connects.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { desktop, openChatAs, signIn } from "./testing/app-page";
import { playsUnasked, receivedBy, test, watchPeers } from "./testing/callers";
import { meetInHikes } from "./testing/hikes";

/* People who come into a call by its link. */

let service: TestService;
let anna: TestUser;
let linkId: Uuid | undefined;
let link: string;
test.beforeEach(async () => {
  const hikes = await meetInHikes({ owner: "anna" });
  ({ service, anna } = hikes);
  const { chatId } = hikes;
  const callId = (await service.as(anna).sync.getChatState({ chatId })).call?.id;
  await service.as(anna).call.updateCall({ callId, guestsAllowed: true });
  const { invite } = await service.as(anna).invite.createCallLink({ chatId });
  // Narrows the union for the lines below, and stops the set-up at once if another kind of
  // invitation came back.
  if (invite?.kind.case !== "callLink") throw new Error("no link");
  linkId = invite.id;
  // Unlike the app's own addresses this is a real path, not a fragment. It relies on service.url
  // ending in a slash.
  link = `${service.url}call/${invite.kind.value.secret}`;
});
test.afterEach(() => service.stop());

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Waits until each of them hears more and more. */
async function expectSound(...pages: Page[]): Promise<void> {
  // Compares with a fresh reading, because a total above zero would also hold for a line that has
  // since gone silent. If 5000 bytes have arrived, the poll goes on until there are more than
  // 7000.
  for (const page of pages) {
    const { soundBytes } = await receivedBy(page);
    await expect
      .poll(async () => (await receivedBy(page)).soundBytes)
      .toBeGreaterThan(soundBytes + 2000);
  }
}

/** Anna, who calls in the app. */
async function call(browser: Browser): Promise<Page> {
  const page = await openChatAs(browser, service, anna, "Hikes");
  // Has to run before the click that starts the call, or the connections made by it would be
  // missed.
  await page.evaluate(watchPeers);
  await page.getByRole("main").getByRole("button", { name: "Call" }).click();
  return page;
}

/** Somebody who has only the link. */
async function openLink(browser: Browser): Promise<Page> {
  const page = await browser.newPage({ locale: "en-GB" });
  // An init script runs again at every load, before the page's own code, so counting goes on after
  // the guest reloads.
  await page.addInitScript(watchPeers);
  // The way in waits for nothing of the app behind it.
  await page.route(/\/signed-in-app-/, async (route) => {
    // Holds the app's script back until the name field is there. If the field needed that script,
    // neither would ever come and the test would time out.
    await page.getByLabel("Your name").waitFor();
    await route.continue();
  });
  await page.goto(link);
  return page;
}

test("a guest talks, reloads, leaves and comes back, until the link is taken back", async ({
  openBrowser,
}) => {
  const host = await call(await openBrowser(playsUnasked));
  const guest = await openLink(await openBrowser(playsUnasked));
  const name = guest.getByLabel("Your name");
  await name.press("Enter");
  await expect(guest.getByText("Enter a name")).toBeVisible();
  await name.fill("  Vera ");
  await guest.reload();
  // A name not yet used is kept as typed, spaces included. After joining, the field offers it
  // trimmed, as "Vera".
  await expect(name).toHaveValue("  Vera ");
  await name.press("Enter");
  await expectSound(host, guest);
  await expect(host.getByText("Vera")).toBeVisible();
  const share = button(guest, "Choose a screen or window");
  await expect(share).toHaveCount(0);
  await host.getByText("Vera").click({ button: "right" });
  await host.getByRole("menuitemcheckbox", { name: "Can share their screen" }).click();
  await expect(share).toBeVisible();
  const moderators = guest.getByRole("img", { name: "Moderator" });
  await expect(moderators).toHaveCount(1);
  // The context menu is still open from the right click, as ticking the checkbox didn't close it.
  // The host was the one moderator so far; the guest makes two.
  await host.getByRole("menuitem", { name: "Make moderator" }).click();
  await expect(moderators).toHaveCount(2);

  // This time the guest reloads in the middle of the call and has to be back in it without
  // entering a name.
  await guest.reload();
  await expectSound(host, guest);

  await button(guest, "Leave call").click();
  await button(guest, "Rejoin").click();
  await expect(name).toHaveValue("Vera");
  await name.press("Enter");
  await expectSound(host, guest);

  // Declining the invitation must also reach a guest who is already in the call. Either of the two
  // texts is accepted.
  await service.as(anna).invite.declineInvite({ inviteId: linkId });
  await expect(
    guest.getByText(/You were removed from the call|Guest access expired/),
  ).toBeVisible();
});

test("a call that was made small is heard, and stays at hand above a dialog", async ({
  openBrowser,
}) => {
  const host = await call(await openBrowser(playsUnasked));
  const guest = await openLink(await openBrowser(playsUnasked));
  await guest.getByLabel("Your name").fill("Vera");
  await guest.keyboard.press("Enter");
  await expectSound(host);
  await button(host, "Minimise call").click();
  await expectSound(host);
  await button(host, "Undock from sidebar").click();
  await button(host, "Settings").click();
  const settings = host.getByRole("dialog", { name: "Settings" });
  await expect(settings).toBeVisible();
  // Screen readers don't reach it beside a dialog.
  const microphone = host.getByRole("button", { name: "Microphone", includeHidden: true });
  await microphone.click();
  await expect(microphone).toHaveAttribute("aria-pressed", "false");
  // A click on the floating call lies outside the dialog, but mustn't close it. Sound keeps
  // arriving afterwards because just the host's own microphone was switched off.
  await expect(settings).toBeVisible();
  await expectSound(host);
  await host.getByRole("button", { name: "Expand call", includeHidden: true }).click();
  await host.keyboard.press("Escape");
  await expect(settings).toBeHidden();
  // Escape closed the settings alone: a call that can be minimised is still at full size.
  await expect(button(host, "Minimise call")).toBeVisible();
});

test("somebody with an account takes part in the app", async ({ openBrowser }) => {
  const page = await (await openBrowser(playsUnasked)).newPage({ ...desktop, locale: "en-GB" });
  await page.goto(service.url);
  await signIn(page, anna);
  // Waits until signing in has led into the app, so that opening the link doesn't cut it short.
  await page.waitForURL(/#\/app/);
  await page.goto(link);
  await expect(page.getByText("0 in call")).toBeVisible();
  // An account already has a name, so none is asked for, and the call opens inside the app instead
  // of on the guests' page.
  await expect(page.getByLabel("Your name")).toHaveCount(0);
  await button(page, "Join call").click();
  const inFull = page.getByRole("region", { name: "Hikes" });
  await expect(inFull.getByRole("button", { name: "Leave call" })).toBeVisible();
  expect(page.url()).toContain("#/app");
});
