/*
 * Pins down how a key press becomes a combo text, how that text finds an action, and which stored
 * overrides are kept.
 */
import { expect, test } from "vitest";
import { comboFromKeyEvent, matchHotkey, parseHotkeyOverrides } from "./hotkeys";

const press = (key: string, code: string, ...held: string[]) => ({
  key,
  code,
  ctrlKey: held.includes("Ctrl"),
  altKey: held.includes("Alt"),
  shiftKey: held.includes("Shift"),
  metaKey: held.includes("Meta"),
});

// Letters and digits follow the physical key, so "ь" on KeyM gives M and "!" on Digit1 gives 1.
// Modifiers come out as Ctrl, Alt, Shift, Meta, whatever the order held.
test.each([
  ["a modifier alone", press("Shift", "ShiftLeft", "Shift"), null],
  ["a letter of another layout", press("ь", "KeyM", "Alt"), "Alt+M"],
  ["a shifted digit", press("!", "Digit1", "Shift"), "Shift+1"],
  ["the space bar", press(" ", "Space"), "Space"],
  ["a sign", press(",", "Comma", "Ctrl"), "Ctrl+,"],
  ["all modifiers", press("f", "KeyF", "Meta", "Shift", "Alt", "Ctrl"), "Ctrl+Alt+Shift+Meta+F"],
  ["a named key", press("ArrowDown", "ArrowDown"), "ArrowDown"],
])("%s reads %o as %j", (_, event, combo) => {
  expect(comboFromKeyEvent(event)).toBe(combo);
});

test("where two actions have the same keys, the first that is offered is meant", () => {
  const enter = press("Enter", "Enter");
  const overrides = { "app.search": "Enter" };
  expect(matchHotkey(enter, {})).toBe("chat.open");
  expect(matchHotkey(enter, overrides)).toBe("app.search");
  // With the search not offered, its override no longer hides the action that has Enter by
  // default.
  expect(matchHotkey(enter, overrides, (id) => id !== "app.search")).toBe("chat.open");
});

// A bad entry is dropped alone: 5 goes, "J" stays.
test.each([
  [undefined, {}],
  ["J", {}],
  [{ "chat.next": "J", "chat.prev": 5 }, { "chat.next": "J" }],
])("stored keys %j are read as %o", (stored, expected) => {
  expect(parseHotkeyOverrides(stored)).toEqual(expected);
});
