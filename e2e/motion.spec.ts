import { expect, type Page } from "@playwright/test";
import type { TestService, TestUser } from "../service/testing";
import { desktop, openSignedIn } from "./testing/app-page";
import { startWithTwo } from "./testing/hikes";
import { test } from "./testing/test";

/* What moves, moves once. */

let service: TestService;
let anna: TestUser;

test.use({ ...desktop, locale: "en-GB" });
test.beforeEach(async () => {
  ({ service, anna } = await startWithTwo());
});
test.afterEach(() => service.stop());

/** Notes from now on where the left edge of an element stands, whenever that changes. */
async function watchEdge(page: Page, selector: string): Promise<() => Promise<number[]>> {
  const places = await page.evaluateHandle((watched) => {
    const seen: number[] = [];
    const look = () => {
      const x = document.querySelector(watched)?.getBoundingClientRect().x;
      if (x !== undefined && x !== seen.at(-1)) seen.push(x);
      requestAnimationFrame(look);
    };
    look();
    return seen;
  }, selector);
  return () => places.jsonValue();
}

test("the steps of a new chat slide in without pushing the column aside", async ({ page }) => {
  await openSignedIn(page, service, anna);
  const pushed = await page.evaluateHandle(() => {
    const names: string[] = [];
    const note = ({ target }: Event) => {
      if (target instanceof Element && target.scrollLeft > 0) names.push(target.className);
    };
    document.addEventListener("scroll", note, true);
    return names;
  });
  await page.getByRole("button", { name: "New chat" }).click();
  await expect(page.getByRole("combobox")).toBeFocused();
  await page.getByRole("option", { name: "New Group" }).click();
  const step = page.getByRole("region", { name: "New Group" });
  await expect(step.getByRole("combobox")).toBeFocused();
  expect(await pushed.jsonValue()).toEqual([]);
});

test("the first page stands where it stays from its first moment", async ({ page }) => {
  await openSignedIn(page, service, anna);
  const places = await watchEdge(page, "main h2");
  await page.getByRole("button", { name: /^Saved Messages/ }).click();
  await expect(page.getByTestId("composer-input")).toBeVisible();
  await page.getByRole("button", { name: "Home" }).click();
  await expect(page.getByText("No one is online right now")).toBeVisible();
  expect(new Set(await places()).size).toBe(1);
});
