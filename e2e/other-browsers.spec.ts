import { expect } from "@playwright/test";
import {
  findFirefox,
  findWebKit,
  type OtherPage,
  openFirefox,
  openWebKit,
} from "../scripts/other-browsers.mjs";
import { idOf } from "../service/core/ids";
import type { TestUser } from "../service/testing";
import { openChatAs } from "./testing/app-page";
import { expectTalk, playsUnasked, test, watchPeers } from "./testing/callers";
import { meetInHikes, startWithTwo } from "./testing/hikes";

/* Short walks in the browsers that all other tests leave out. */

/** Says so where a browser is missing: nobody would look for the reason of a skipped test. */
function skipWithout(name: string, find: () => string | undefined): void {
  if (find()) return;
  console.log(`${name} isn't installed here, so nothing is tried in it.`);
  test.skip();
}

const named = (kind: string, name: string) =>
  `//${kind}[@aria-label="${name}" or normalize-space()="${name}"]`;
const messageField = "//main//*[@contenteditable='true']";

async function openChat(page: OtherPage, { email, password }: TestUser, title: string) {
  await page.click("//input[@type='email']");
  await page.type(email);
  await page.press("Tab");
  await page.type(password);
  await page.press("Enter");
  await page.click(`//*[@data-left-peer-key][contains(., "${title}")]/button[@aria-labelledby]`);
}

/** Runs in the page. What one can fill in, or switch, in the open dialog, and how much of it is covered. */
function controlsOfDialog() {
  const controls = document.querySelectorAll(
    "[role=dialog] :is(textarea, input:not([aria-hidden]), [role=switch])",
  );
  const isCovered = (control: Element) => {
    const { x, y, width, height } = control.getBoundingClientRect();
    return [y + 2, y + height - 2].some(
      (edge) => !control.contains(document.elementFromPoint(x + width / 2, edge)),
    );
  };
  return { all: controls.length, covered: [...controls].filter(isCovered).length };
}

/** Runs in the page. */
function isFocusBelowSearch() {
  const search = document.querySelector("input[aria-label='Search…']");
  const position = search?.compareDocumentPosition(document.activeElement ?? search) ?? 0;
  return Boolean(position & Node.DOCUMENT_POSITION_FOLLOWING);
}

/** What a test has begun, however far it came. */
const ends: (() => Promise<unknown>)[] = [];
test.afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end();
});

for (const [name, find, open] of [
  ["Firefox", findFirefox, openFirefox],
  ["WebKit", findWebKit, openWebKit],
] as const) {
  test(`in ${name} people sign in, go on by Tab, see all of a dialog, and write over what they wrote`, async () => {
    skipWithout(name, find);
    const { service, anna } = await meetInHikes();
    ends.push(() => service.stop());
    const page = await open(service.url);
    ends.push(page.close);
    await openChat(page, anna, "Hikes");

    await page.click(named("input", "Search…"));
    await page.press("Tab");
    expect(await page.read(isFocusBelowSearch)).toBe(true);

    await page.click(messageField);
    await page.type("at six");
    await page.click(named("button", "Attach"));
    await page.click(named("*[@role='menuitem']", "Poll"));
    await expect.poll(() => page.read(controlsOfDialog)).toEqual({ all: 5, covered: 0 });
    // Safari gives letters to the message behind the dialog while no field has the focus.
    await page.click("//*[@role='dialog']//*[@role='switch']");
    await page.type("x");
    await page.press("Escape");
    await expect.poll(() => page.read(controlsOfDialog)).toEqual({ all: 0, covered: 0 });
    const written = () => document.querySelector("main [contenteditable=true]")?.textContent;
    expect(await page.read(written)).toBe("at six");

    await page.click(messageField);
    await page.selectAll();
    await page.type("Lamps, at seven");
    await page.press("Enter");
    const lastMessage = () =>
      [...document.querySelectorAll("[data-middle-message-id]")].at(-1)?.textContent;
    await expect.poll(() => page.read(lastMessage)).toContain("Lamps, at seven");
  });
}

test("who calls from Firefox is heard in Chromium, also after a reload and before any press", async ({
  openBrowser,
}) => {
  skipWithout("Firefox", findFirefox);
  const { service, anna, boris } = await startWithTwo("Boris");
  ends.push(() => service.stop());
  await service.as(anna).invite.requestDm({ userId: idOf(boris.id) });
  const called = await openChatAs(await openBrowser(playsUnasked), service, boris, "Anna .");
  await called.evaluate(watchPeers);
  const page = await openFirefox(service.url);
  ends.push(page.close);
  await openChat(page, anna, "Boris");
  await page.click(`//main${named("button", "Call")}`);
  await called.getByRole("button", { name: "Accept" }).click();
  await expectTalk([called], false);
  await page.read(() => void setTimeout(() => location.reload()));
  const isReloaded = () =>
    performance
      .getEntriesByType("navigation")
      .some((entry) => (entry as PerformanceNavigationTiming).type === "reload");
  // Between two documents nobody answers.
  await expect.poll(() => page.read(isReloaded).catch(() => false)).toBe(true);
  await expectTalk([called], false);
});
