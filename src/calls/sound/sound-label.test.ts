/*
 * Pins down how a label is split into emoji and name, and how they are joined.
 */
import { expect, test } from "vitest";
import { joinSoundLabel, splitSoundLabel } from "./sound-label";

// Flags are regional indicators and digits aren't pictographic, so both stay in the name.
test.each([
  ["🎉 Party", "🎉", "Party"],
  ["👍🏽Nice", "👍🏽", "Nice"],
  ["👩‍🚀 ❤️ Love", "👩‍🚀", "❤️ Love"],
  ["🇫🇮 Sauna", "", "🇫🇮 Sauna"],
  ["3 bells", "", "3 bells"],
  ["", "", ""],
])("the label %s is the emoji %s and the name %s", (label, emoji, name) => {
  expect(splitSoundLabel(label)).toEqual({ emoji, name });
});

test("a label is one line with single blanks", () => {
  expect(joinSoundLabel("🎉", "  Ship \n it ")).toBe("🎉 Ship it");
  expect(joinSoundLabel("", " Ship   it")).toBe("Ship it");
});
