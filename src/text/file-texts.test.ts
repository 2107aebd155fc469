/*
 * Checks file sizes in both languages and the shortening of names, including input without a
 * usable size and cuts that fall inside an emoji.
 */
import { afterAll, expect, test } from "vitest";
import { setLanguage } from "@/i18n/i18n";
import { ellipsizeFileName, formatBytes } from "./file-texts";

afterAll(() => setLanguage("en"));

test.each([
  [1023, "1,023 byte", "1 023 Б"],
  [1024n, "1 kB", "1 кБ"],
  ["1536", "1.5 kB", "1,5 кБ"],
  [10 * 2 ** 20, "10 MB", "10 МБ"],
  [12.4 * 2 ** 20, "12 MB", "12 МБ"],
  [3000 * 2 ** 30, "3,000 GB", "3 000 ГБ"],
  [0, "", ""],
  [-5, "", ""],
  ["?", "", ""],
])("%s bytes read %s, %s", async (bytes, english, russian) => {
  await setLanguage("en");
  expect(formatBytes(bytes)).toBe(english);
  await setLanguage("ru");
  // Russian number formats may use non-breaking blanks, which would not equal the plain ones in
  // the table.
  expect(formatBytes(bytes).replace(/\s/g, " ")).toBe(russian);
});

// A leading dot and the long ".archive" don't count as extensions. In the last name both cuts
// would split an emoji's two units, so each side comes out shorter.
test.each([
  ["a".repeat(28), "a".repeat(28)],
  [`${"a".repeat(20)}${"b".repeat(16)}.pdf`, `${"a".repeat(14)}…${"b".repeat(9)}.pdf`],
  [`.${"a".repeat(39)}`, `.${"a".repeat(16)}…${"a".repeat(10)}`],
  [`${"a".repeat(30)}.archive`, `${"a".repeat(17)}…aa.archive`],
  [
    `${"a".repeat(13)}😀${"b".repeat(30)}😀${"c".repeat(8)}.txt`,
    `${"a".repeat(13)}…${"c".repeat(8)}.txt`,
  ],
])("the name %s is shortened to %s", (name, expected) => {
  expect(ellipsizeFileName(name)).toBe(expected);
});
