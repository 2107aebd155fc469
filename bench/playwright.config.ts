import { defineConfig } from "@playwright/test";
import tests from "../playwright.config";

/** What only a browser can measure. */
export default defineConfig({
  ...tests,
  testDir: ".",
  testMatch: "*.bench.ts",
  workers: 1,
  timeout: 300_000,
  reporter: "dot",
  use: { ...tests.use, trace: "off" },
});
