import type { InlineStyle } from "@/text/formatted-text";

export type Shortcut = InlineStyle | "link" | "undo" | "redo";

const plain: Partial<Record<string, Shortcut>> = {
  B: "bold",
  I: "italic",
  U: "underline",
  K: "link",
  Z: "undo",
  Y: "redo",
};

const shifted: Partial<Record<string, Shortcut>> = {
  X: "strike",
  M: "code",
  P: "spoiler",
  K: "link",
  Z: "redo",
};

/** What a key press does to the text; with Alt it types a character on many keyboards. */
export function shortcutOf(event: KeyboardEvent): Shortcut | undefined {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
  if ((!ctrlKey && !metaKey) || altKey) return undefined;
  // On a Russian layout the keys name other letters; their place tells which one is meant.
  const letter = /^[a-z]$/i.test(key) ? key : /^Key([A-Z])$/.exec(code)?.[1];
  return (shiftKey ? shifted : plain)[letter?.toUpperCase() ?? ""];
}
