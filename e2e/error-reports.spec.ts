/*
 * Breaks pages of the app on purpose and checks that the errors reach the test service as
 * telemetry, that they outlive a reload, a closed tab or a refused connection, and that nothing
 * private travels with them. An error thrown in the page goes out over the network, is kept by the
 * service of the running test, and is read back from there by its message. The tests that expect a
 * report first reload until the page's worker runs, and only then break something. The last test
 * does the opposite and expects silence after a refusal of consent.
 */
import { expect, type Page, test } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TestService, TestUser } from "../service/testing";
import { chatButton, findChat, openChatAs, signIn } from "./testing/app-page";
import { meetInHikes } from "./testing/hikes";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;
// The service is replaced for each test, so the reports counted in one can't come from another.
// The helpers below read this variable when they are called.
test.beforeEach(async () => {
  ({ service, anna, boris, chatId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/**
 * Loads the page anew until its telemetry runs, which shows by the thread that it sends from: on a busy
 * machine a page goes on without.
 */
const reloadReporting = (page: Page) =>
  expect(async () => {
    await page.reload();
    // A load that shows no worker within 15 seconds fails this poll, and toPass then runs the
    // whole block again, reload included. A page may therefore load more than once in here.
    await expect.poll(() => page.workers().length, { timeout: 15_000 }).toBe(1);
  }).toPass();

/** Something breaks in the page, and nobody there catches it. */
const breakPage = (page: Page, words: string) =>
  page.evaluate((words) => {
    // Thrown from a timer, the error belongs to no caller and becomes an uncaught one of the page.
    // Thrown directly, it would reject the evaluate call and fail the test instead.
    setTimeout(() => {
      throw new Error(words);
    });
  }, words);

/** The ids of all reports of an error that have arrived. */
const reportsOf = (words: string) =>
  service
    .telemetry()
    .filter(
      ({ name, attributes }) => name === "exception" && attributes["exception.message"] === words,
    )
    .map(({ attributes }) => attributes["app.debug.event.id"]);
/**
 * Ids are counted, not arrivals: a report delivered twice under one id still makes a set of one,
 * while two ids for the same words make two and don't pass.
 */
const expectOne = (words: string) => expect.poll(() => new Set(reportsOf(words)).size).toBe(1);

test("an error reaches its makers at once, after a reload, and from a tab that was closed", async ({
  browser,
}) => {
  const page = await openChatAs(browser, service, anna, "Hikes");
  await reloadReporting(page);
  await breakPage(page, "seen at once");
  await expectOne("seen at once");

  // The second tab has to share the context, because only then do both tabs see the same
  // localStorage and the same locks.
  const context = page.context();
  const closing = await context.newPage();
  await closing.goto(service.url);
  await reloadReporting(closing);
  await findChat(closing, "Hikes");
  const isCollector = /\/telemetry\//;
  let refused = "";
  // Set on the context, the route holds for both tabs. Each body is kept before its request is
  // aborted, and latin1 turns every byte into one character, so plain words can be found even
  // between binary data.
  await context.route(isCollector, (route) => {
    refused += route.request().postDataBuffer()?.toString("latin1") ?? "";
    return route.abort("connectionrefused");
  });
  await breakPage(page, "seen after a reload");
  await breakPage(closing, "left by a closed tab");
  // Nothing is sent before it waits in the page's database, whatever becomes of the page.
  await expect.poll(() => refused).toContain("seen after a reload");
  await expect.poll(() => refused).toContain("left by a closed tab");
  // Closed only after its error was seen in a refused request; closed earlier, it might not have
  // stored the report yet.
  await closing.close();
  // The browser lets go of what the tab has locked a little later; until then it counts as open.
  await page.waitForFunction(async () => {
    // The query lists the locks of the whole origin, which is how this page can see that the
    // closed tab's lock is gone and only one is left.
    const { held = [] } = await navigator.locks.query();
    return held.filter(({ name }) => name?.startsWith("ulmera.telemetry.tab.")).length === 1;
  });
  // The way has to be open again before the reload, or what is sent after it would be refused as
  // well.
  await context.unroute(isCollector);
  await reloadReporting(page);
  // A page that went away while it was sending leaves its report to nobody for half a minute.
  for (const words of ["seen after a reload", "left by a closed tab"]) await expectOne(words);
  // What a closed tab leaves is gone once all of it was sent.
  const outboxes = () =>
    page.evaluate(
      () =>
        Object.keys(localStorage).filter((key) => key.startsWith("ulmera.telemetry.outbox")).length,
    );
  // One outbox is expected and not none, since one page is still open.
  await expect.poll(outboxes, { timeout: 30_000 }).toBe(1);
  await context.close();
});

test("what breaks while a page starts or goes away is told all the same", async ({ browser }) => {
  const page = await openChatAs(browser, service, anna, "Hikes");
  await reloadReporting(page);
  // The listener lives in the present document, so it throws when the next reload takes that
  // document away.
  await page.evaluate(() => {
    addEventListener("pagehide", () => {
      throw new Error("the last of a page");
    });
  });
  // An init script runs in later loads only, and in each of them. If reloadReporting needs three
  // loads, this error is thrown three times.
  await page.addInitScript(() =>
    document.addEventListener("DOMContentLoaded", () =>
      setTimeout(() => {
        throw new Error("the first of a page");
      }),
    ),
  );
  await reloadReporting(page);
  for (const words of ["the last of a page", "the first of a page"]) {
    // More than one report is fine here, as the number of loads isn't fixed; expectOne would be
    // too strict.
    await expect.poll(() => reportsOf(words).length).toBeGreaterThan(0);
  }
  await page.context().close();
});

test("what people say, who they are and what they open with stays theirs", async ({ browser }) => {
  const garden = { kind: ChatKind.FORUM, title: "Garden", handle: "our_garden" };
  const { chat: forum } = await service.as(anna).chat.createChat(garden);
  await service.as(anna).chat.createTopic({ forumId: forum?.id as Uuid, title: "Tomatoes" });
  const { invite } = await service.as(anna).invite.createChatLink({ chatId });
  const link = invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  const context = await browser.newContext({ locale: "en-GB" });
  const page = await context.newPage();
  await page.goto(`${service.url}+${link}`);
  await reloadReporting(page);
  // A forgotten password: with the token of such a flow somebody could go on with it.
  const flowPath = /\/auth\/flow\/([^/]+)/;
  const flows = new Set<string>();
  page.on("request", (request) => {
    // From an address with /auth/flow/abc/verify this takes "abc". Other addresses give no match,
    // and the empty list leaves the token undefined.
    const [, token] = flowPath.exec(request.url()) ?? [];
    if (token) flows.add(token);
  });
  await page.getByRole("link", { name: "Forgot password?" }).click();
  await page.getByLabel("Email", { exact: true }).fill(anna.email);
  await page.getByRole("button", { name: "Send code" }).click();
  await page.getByRole("textbox", { name: "Verification code" }).fill("000000");
  await page.getByRole("button", { name: "Confirm" }).click();
  // The alert shows that the code was turned down, so the page is still in the middle of the flow
  // when the error is thrown.
  await expect(page.getByRole("alert").first()).toBeVisible();
  await breakPage(page, "while recovering");
  await expectOne("while recovering");
  // Proof that addresses of the flow are reported at all. Without it, the token could be absent
  // below merely because no address was sent.
  expect(JSON.stringify(service.telemetry())).toContain("/auth/flow/[REDACTED]");
  await page.goto(`${service.url}+${link}`);
  await reloadReporting(page);
  const wrong = "a-password-of-elsewhere";
  // A mistyped password is as private as the right one, so it is among the words looked for at the
  // end.
  await signIn(page, { ...anna, password: wrong });
  await expect(page.getByRole("alert").first()).toBeVisible();
  await signIn(page, anna);
  await page.getByRole("button", { name: "Open", exact: true }).click();

  const words = "Meet me at the old lighthouse";
  const input = page.getByRole("textbox", { name: "Message" });
  await input.fill(words);
  await input.press("Enter");
  await expect(page.locator("[data-message-list]").getByText(words)).toBeVisible();
  const contract = { name: "Contract with Zorin.pdf", mimeType: "application/pdf" };
  await page
    .locator("input[type=file]")
    .nth(1)
    .setInputFiles({ ...contract, buffer: Buffer.from("%PDF Zorin") });
  await input.press("Enter");
  await expect(page.locator("[data-message-list]").getByText(/Contract/)).toBeVisible();

  // Boris answers so that text which Anna receives is covered, not just what she writes.
  const friend = await openChatAs(browser, service, boris, "Hikes");
  await expect(friend.getByText(words)).toBeVisible();
  await friend.getByRole("textbox", { name: "Message" }).fill("Bring the telescope");
  await friend.keyboard.press("Enter");
  await expect(page.locator("[data-message-list]").getByText("telescope")).toBeVisible();
  // What a full disk or a folder that nobody may write to says, with the path in it.
  await page.evaluate(() => {
    const refusal = new Error("EACCES: permission denied, open '/home/zorin/Contract.pdf'");
    globalThis.showSaveFilePicker = async () =>
      ({ createWritable: () => Promise.reject(refusal) }) as unknown as FileSystemFileHandle;
  });
  await page.getByRole("button", { name: "Download Contract with Zorin.pdf" }).click();
  // The quoted path is replaced as a whole, while the rest of the message stays readable.
  await expectOne("EACCES: permission denied, open [path]");
  await chatButton(page, "Garden").click();
  await page.getByRole("region", { name: "Garden" }).getByRole("listitem").click();
  await expect(page.getByRole("heading", { name: "Tomatoes" })).toBeVisible();
  await breakPage(page, "probe");
  await expectOne("probe");
  // All else leaves every five seconds.
  await expect
    .poll(() => JSON.stringify(service.telemetry()))
    .toContain("[ForumTopicItem] selected");

  // Taken only after the selected topic has shown up in the telemetry, so that what led up to it
  // is part of the search.
  const told = JSON.stringify(service.telemetry());
  const said = [words, "lighthouse", "telescope", "Contract", "Hikes", "Garden", "Tomatoes"];
  const people = [anna, boris].flatMap(({ name, email, password }) => [name, email, password]);
  // Exactly one token must have been caught; with none, the loop below would pass without having
  // looked for any.
  expect(flows.size).toBe(1);
  // The search minds upper and lower case, hence both spellings: the path has "zorin", the file
  // name "Zorin". "lighthouse" alone also finds a message that was cut short.
  for (const secret of [...said, ...people, ...flows, "zorin", "Zorin", wrong, link, "eyJ"]) {
    expect(told, `"${secret}" was told`).not.toContain(secret);
  }
  await friend.context().close();
  await context.close();
});

test("who refuses is asked for nothing more from the next load on", async ({ browser }) => {
  const context = await browser.newContext({ locale: "en-GB" });
  // Runs before the page's own scripts, so the refusal is already there when the first load reads
  // it.
  await context.addInitScript(() => localStorage.setItem("ulmera:telemetry-consent", "false"));
  const page = await context.newPage();
  const asked: string[] = [];
  page.on("request", (request) => asked.push(request.url()));
  await page.goto(service.url);
  await signIn(page, anna);
  await expect(chatButton(page, "Hikes")).toBeVisible();
  await breakPage(page, "unheard");
  // That nothing happens can't be polled for, so the test gives a report some time to leave before
  // it looks.
  await page.waitForTimeout(1500);
  // Stricter than the check after it: not even an attempt may be made, whereas the service would
  // know only of what arrived.
  expect(asked.filter((url) => url.includes("/telemetry/"))).toEqual([]);
  expect(service.telemetry()).toEqual([]);
  await context.close();
});
