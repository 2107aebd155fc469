/*
 * Checks that a wait is rounded up within its unit: 3601 seconds read as two hours, and zero as
 * one second.
 */
import { expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { shortDurationText } from "./durations";

test.each([
  ["en", 0, "1 sec"],
  ["en", 30.2, "31 sec"],
  ["ru", 90, "2 мин"],
  ["en", 3601, "2 hr"],
] as const)("in %s %d seconds are %s", async (language, seconds, text) => {
  await setLanguage(language);
  expect(shortDurationText(seconds)).toBe(text);
  await setLanguage("en");
});
