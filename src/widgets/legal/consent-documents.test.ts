/*
 * Checks how one version of each consent document is chosen from a mixed list, how a given version
 * is found, and which addresses count as web addresses.
 */
import { expect, test } from "vitest";
import { consentDocsForLocale, findConsentDoc, isHttpUrl } from "./consent-documents";

/**
 * The last two entries lack a version or a key, so they must not turn up in any result.
 */
const documents = [
  { key: "terms", version: "1", locale: "en" },
  { key: "privacy", version: "1", locale: "en" },
  { key: "terms", version: "2", locale: "ru" },
  { key: "terms", version: "3", locale: "ru-RU" },
  { key: "rules", locale: "en" },
  { version: "1", locale: "ru" },
];

// For "ru-RU" the language is cut to "ru": version 2 replaces the English terms, and version 3
// doesn't replace version 2, which already fits. A replaced document keeps its place in the order.
test.each([
  ["ru-RU", ["terms 2 ru", "privacy 1 en"]],
  ["en-GB", ["terms 1 en", "privacy 1 en"]],
  ["de", ["terms 1 en", "privacy 1 en"]],
])("each document comes once, in %s where there is one", (language, expected) => {
  const shown = consentDocsForLocale(documents, language);
  expect(shown.map(({ key, version, locale }) => `${key} ${version} ${locale}`)).toEqual(expected);
});

// The version is filtered before the language is weighed, so version 3 is found for "en" though
// it's Russian.
test("a document is found in the version that is asked for", () => {
  expect(findConsentDoc(documents, "en", "terms", "3")?.locale).toBe("ru-RU");
  expect(findConsentDoc(documents, "ru", "terms")?.version).toBe("2");
  expect(findConsentDoc(documents, "ru", "terms", "4")).toBeUndefined();
});

test.each([
  ["https://ulmera.test/terms", true],
  ["HTTP://ulmera.test", true],
  ["javascript:alert(1)", false],
  ["mailto:legal@ulmera.test", false],
  ["/terms", false],
])("%s as a web address: %s", (address, expected) => {
  expect(isHttpUrl(address)).toBe(expected);
});
