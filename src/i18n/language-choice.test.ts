/*
 * Overlaps two language choices, with the Russian texts held back until the English choice is
 * done.
 */
import { afterAll, expect, test, vi } from "vitest";
import type { Dictionary } from "./load-texts";

afterAll(() => {
  vi.doUnmock("./start-texts");
  vi.doUnmock("./load-texts");
});

test("the last choice counts, whichever texts come first", async () => {
  let arrive = (_: Dictionary) => {};
  const russian = new Promise<Dictionary>((resolve) => {
    arrive = resolve;
  });
  const english: Dictionary = { language: "en", texts: {} };
  // Without start texts neither language counts as complete, so both have to be loaded.
  vi.doMock("./start-texts", () => ({ startTexts: {} }));
  vi.doMock("./load-texts", () => ({
    loadTexts: async (_: string, language: string) => (language === "ru" ? russian : english),
  }));
  // Imported only now, because `./i18n` reads its start texts while it loads.
  const { resolvedLanguage, setLanguage } = await import("./i18n");

  const early = setLanguage("ru");
  await setLanguage("en");
  arrive({ language: "ru", texts: {} });
  await early;
  expect(resolvedLanguage()).toBe("en");
  await setLanguage("ru");
  expect(resolvedLanguage()).toBe("ru");
});
