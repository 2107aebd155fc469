/*
 * Runs the picker's logic without rendering anything. Small hand-made records go through index
 * building, grouping and search, and the resulting sections become the rows that the cursor walks
 * over. The last two tests work on state that their modules keep, the stored list of recent emoji
 * and the loader's promise per language, so what one call leaves there decides what the next one
 * finds.
 */
import { expect, test, vi } from "vitest";
import { buildEmojiIndex, type EmojiRecord, searchEmoji } from "./emoji-index";
import { emojiRows, emojiSections, moveCursor, sectionRows } from "./emoji-rows";
import { loadEmojiData } from "./load-emoji-data";
import { addRecentEmoji, recentEmoji } from "./recent-emoji";

/**
 * No name has the order 3, so the cat of group 3 has no title and is missing from the expected
 * groups.
 */
const names = [
  { order: 0, message: "смайлики" },
  { order: 2, message: "компоненты" },
];
/**
 * The first two stand against their `order`, so the expected groups show that the index sorts
 * them.
 */
const russian: EmojiRecord[] = [
  { unicode: "😺", label: "Кот улыбается", group: 0, order: 2, emoticon: [":3", "=3"] },
  { unicode: "😀", label: "улыбка", group: 0, order: 1 },
  { unicode: "🏻", label: "светлый тон", group: 2 },
  { unicode: "🇦", label: "буква" },
  { unicode: "🐈", label: "кошка", group: 3 },
];
/**
 * "Pet" occurs in this record alone: a Russian search for "pet" can find the cat only through the
 * English data.
 */
const english: EmojiRecord[] = [{ unicode: "😺", label: "Grinning cat", tags: ["Pet"], group: 0 }];

test("groups stand in the standard order, without components and nameless ones", () => {
  const index = buildEmojiIndex(russian, english, names, "ru");
  expect(index.groups).toEqual([
    { title: "смайлики", iconEmoticon: "😀", emoticons: ["😀", "😺"] },
  ]);
});

test.each([
  ["ru", "кот", ["😺"]],
  ["ru", "pet", ["😺"]],
  ["ru", ":3,=3", ["😺"]],
  ["ru", "тон", []],
  ["en", "pet", []],
] as const)("in %s, “%s” finds %j", (language, query, expected) => {
  expect(searchEmoji(buildEmojiIndex(russian, english, names, language), query)).toEqual(expected);
});

test("arrow keys walk over rows and captions", () => {
  const index = buildEmojiIndex(russian, english, names, "ru");
  // caption, two recent emoji, caption, two emoji
  const rows = sectionRows(emojiSections(index, ["🎉", "👍"], "Recent"));
  // Starts without a highlighted emoji and gives each key the cursor that the key before it
  // returned.
  const walk = (...keys: string[]) =>
    keys.reduce<ReturnType<typeof moveCursor>>(
      (cursor, key) => moveCursor(rows, cursor, key),
      null,
    );
  expect(walk("ArrowRight")).toBeNull();
  expect(walk("ArrowDown")).toEqual({ row: 1, column: 0 });
  // The second step right asks for column 2 of a row of two, so the cursor goes on past the
  // caption in row 2 to the start of row 3.
  expect(walk("ArrowDown", "ArrowRight", "ArrowRight")).toEqual({ row: 3, column: 0 });
  expect(walk("ArrowDown", "ArrowDown", "ArrowLeft")).toEqual({ row: 1, column: 1 });
  // Above row 1 there is only a caption; the search runs out of rows and gives the old cursor
  // back.
  expect(walk("ArrowDown", "ArrowUp")).toEqual({ row: 1, column: 0 });
  expect(emojiRows(Array(9).fill("😀"), "search").map((row) => row.emoji.length)).toEqual([8, 1]);
});

test("the newest recent emoji stands first, once, among 32", () => {
  // 33 different emoji, one more than the list holds, so the first drops out. 😅 is among the rest
  // and has to move to the front instead of being added twice.
  for (let code = 0; code < 33; code++) addRecentEmoji(String.fromCodePoint(0x1f600 + code));
  addRecentEmoji("😅");
  expect(recentEmoji.get().slice(0, 2)).toEqual(["😅", String.fromCodePoint(0x1f620)]);
  expect([recentEmoji.get().length, new Set(recentEmoji.get()).size]).toEqual([32, 32]);
});

test("emoji that couldn't be loaded are loaded at the next try", async () => {
  const load = vi.fn(() => Promise.reject(new Error("offline")));
  vi.doMock("emojibase-data/ru/messages.json", load);
  await expect(loadEmojiData("ru-RU")).rejects.toThrow();
  // The retry has to import the real names; the rejected promise has left the loader's map by now.
  vi.doUnmock("emojibase-data/ru/messages.json");
  const index = await loadEmojiData("ru");
  expect(index.groups.map(({ iconEmoticon }) => iconEmoticon).join("")).toBe("😀👋🐶🍔✈️⚽💡❤️🏁");
  expect(searchEmoji(index, "pizza")).toContain("🍕");
  // Compares the promises themselves: both tags lead to the one entry kept for "ru".
  expect(loadEmojiData("ru-RU")).toBe(loadEmojiData("ru"));
});
