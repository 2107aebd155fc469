/*
 * Checks the real dictionaries together with the engine that reads them: matching keys, Russian
 * plurals, regions and unescaped values. The language is state shared by all tests here, so those
 * that draw a text choose theirs first.
 */
import i18next from "i18next";
import { afterAll, describe, expect, test } from "vitest";
import { currentLanguage, resolvedLanguage, setLanguage, translate } from "./i18n";
import { splitTagged } from "./tagged";
import en from "./texts-en";
import ru from "./texts-ru";

/**
 * Russian has plural forms that English lacks, so `votes_one` and `votes_few` both count as
 * `votes`.
 */
const stems = (texts: object) =>
  new Set(Object.keys(texts).map((key) => key.replace(/_(zero|one|few|many|other)$/, "")));
const placeholders = (text: string) => [...text.matchAll(/\{\{(\w+)\}\}/g)].map(([all]) => all);

afterAll(() => setLanguage("en"));

test("both dictionaries hold the same keys with the same placeholders", () => {
  expect(stems(ru)).toEqual(stems(en));
  for (const [key, text] of Object.entries(en)) {
    const russian = (ru as Record<string, string>)[key];
    // A plural form may stand in English alone; a wholly missing key has already failed above.
    if (russian === undefined) continue;
    // Sorted because word order differs between languages; the key is there to name the text in a
    // failure.
    expect([key, placeholders(russian).sort()]).toEqual([key, placeholders(text).sort()]);
  }
});

describe("Russian plural forms", () => {
  const key = "ulmera.middle.selection.selectedCount";
  test.each([
    [1, "one"],
    [2, "few"],
    [5, "many"],
    [11, "many"],
    [12, "many"],
    [21, "one"],
    [111, "many"],
    [0, "many"],
  ] as const)("%i takes the form %s", async (count, form) => {
    await setLanguage("ru");
    expect(translate(key, { count })).toBe(ru[`${key}_${form}`].replace("{{count}}", `${count}`));
  });
});

// For 0 i18next tries a `_zero` key before the plural rule.
test("only the votes of a poll have a text of their own for none", async () => {
  await setLanguage("ru");
  expect(translate("ulmera.middle.poll.message.votes", { count: 0 })).toBe("Пока нет голосов");
});

test("a language with a region keeps the region for dates and finds its dictionary", async () => {
  await i18next.changeLanguage("ru-RU");
  expect([currentLanguage(), resolvedLanguage()]).toEqual(["ru-RU", "ru"]);
});

test("names are not escaped, and a name that looks like a tag stays text", async () => {
  await setLanguage("en");
  expect(translate("ulmera.middle.service.linkAction.pinMessage", { actor: "A & <B>" })).toContain(
    "A & <B>",
  );
  expect(splitTagged("to <1>{{email}}</1>.", { email: "<b>x</b>" })).toEqual([
    { tag: null, text: "to " },
    { tag: "1", text: "<b>x</b>" },
    { tag: null, text: "." },
  ]);
});
