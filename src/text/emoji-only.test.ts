/*
 * Checks which messages count as nothing but emoji, and how large those are drawn.
 */
import { create } from "@bufbuild/protobuf";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { emojiOnlyCount, emojiScale } from "./emoji-only";
import { plainEntity } from "./formatted-text";

// Blanks around the text are trimmed, but one between emoji makes it 0. The joined family and the
// thumb with a skin tone count as one each.
test.each([
  ["", 0],
  [" 👍 ", 1],
  ["👩‍👩‍👧👍🏽❤️", 3],
  ["👍 👍", 0],
  ["👍a", 0],
  ["👍".repeat(7), 7],
  ["👍".repeat(8), 0],
])("%j consists of %i emoji", (text, count) => {
  expect(emojiOnlyCount(create(MessageSchema, { text: { text } }))).toBe(count);
});

test("a message that carries more than emoji counts none", () => {
  const text = { text: "👍" };
  // The thumb takes two UTF-16 units, so this covers all of it.
  const entities = [plainEntity("bold", 0, 2)];
  const fileIds = [uuidFromString(randomUuid())];
  expect(emojiOnlyCount(create(MessageSchema, { text: { ...text, entities } }))).toBe(0);
  expect(emojiOnlyCount(create(MessageSchema, { text, fileIds }))).toBe(0);
});

test("more emoji are drawn smaller", () => {
  // Two would get 7.5 - 1.5 = 6 and are capped at 5.625; seven get 7.5 - 5.25 = 2.25.
  expect([1, 2, 3, 4, 5, 6, 7].map(emojiScale)).toEqual([7, 5.625, 5.25, 4.5, 3.75, 3, 2.25]);
});
