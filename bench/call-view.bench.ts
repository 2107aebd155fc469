import { expect, test } from "@playwright/test";
import { startTestService } from "../service/testing";
import { lateFrames, workOf } from "./page-work";
import { report } from "./report";

/* Whether a call of twelve who speak in turn runs smoothly, and what one who begins to speak costs. */

const RUNS = 5;
const RUN_MS = 4000;
const TURN_MS = 250;
/** While films are all that moves, browsers draw no more often than those. */
const FILM_FRAME_MS = 34;

test("a call of twelve", async ({ page }) => {
  const service = await startTestService({ pages: "dev" });
  await page.setViewportSize({ width: 1440, height: 900 });
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  const open = async (options: string) => {
    const people = Array(12).fill("camera").join();
    const address = `dev/call.html?show=view&people=${people}&fps=15${options}`;
    await page.goto(new URL(address, service.url).href);
    await expect(page.locator("[data-slot=call-tile]")).toHaveCount(12);
    await page.waitForTimeout(2000);
  };
  const measure = async () => {
    const before = await workOf(session);
    const late = await lateFrames(page, RUN_MS, FILM_FRAME_MS);
    return { late, work: (await workOf(session)) - before };
  };
  await open("");
  const quiet = await measure();
  await open(`&turns=${TURN_MS}`);
  const runs = [];
  while (runs.length < RUNS) runs.push(await measure());
  report(
    "late frames while twelve speak in turn",
    "%",
    runs.map(({ late }) => late),
  );
  report(
    "work of the page when somebody begins to speak",
    "ms",
    runs.map(({ work }) => Math.max(0, work - quiet.work) / (RUN_MS / TURN_MS)),
  );
  await service.stop();
});
