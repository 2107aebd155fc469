import { existsSync } from "node:fs";
import { availableParallelism } from "node:os";
import { defineConfig } from "@playwright/test";
import { findChromium, findWindowless } from "./scripts/chromium.mjs";

// Started by hand, the tests would fail one by one at pages that aren't there.
if (!existsSync(new URL("dist/dev", import.meta.url))) {
  console.error(
    "The pages are not built yet. `npm test -- NAME` builds them and plays these tests.",
  );
  process.exit(1);
}

/** Tests of what only a Chromium with windows does: it offers notifications, and knows a finger from a mouse. */
const inWindow = /@window/;

const drivenBy = (executablePath: string | undefined) => ({
  launchOptions: {
    executablePath,
    // Keeps the browser from calling its maker.
    args: [
      "--disable-quic",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      // A microphone that beeps, a camera that turns, and nobody who asks for them.
      "--use-fake-device-for-media-stream",
      "--use-fake-ui-for-media-stream",
    ],
  },
});

export default defineConfig({
  testDir: "e2e",
  fullyParallel: true,
  // A page, its browser and the service behind it keep two processors busy.
  workers: Math.max(1, Math.floor(availableParallelism() / 2)),
  // Only what never comes waits that long: a busy machine is slow, not wrong.
  timeout: 300_000,
  expect: { timeout: 60_000 },
  forbidOnly: !!process.env.CI,
  // A test that needs a second try is named as flaky in the report.
  retries: process.env.CI ? 1 : 0,
  reporter: "list",
  use: {
    // It would answer requests that a test wants to see. The web app's own test lets it.
    serviceWorkers: "block",
    // Pictures of every moment would take a quarter of the processors' time.
    trace: { mode: "retain-on-failure", screenshots: false },
  },
  projects: [
    { name: "unseen", grepInvert: inWindow, use: drivenBy(findWindowless()) },
    { name: "in a window", grep: inWindow, use: drivenBy(findChromium()) },
  ],
});
