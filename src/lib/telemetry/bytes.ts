/** How many bytes a text takes as UTF-8, without making them. */
export function utf8Bytes(text: string): number {
  let count = text.length;
  // Most of what is measured has nothing beyond ASCII, and the engine sees that at once.
  let index = text.search(/[^\0-\x7f]/);
  if (index < 0) return count;
  for (; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    if (unit > 0x7f) count++;
    // Both halves of a pair add one: four bytes for two units.
    if (unit > 0x7ff && (unit < 0xd800 || unit > 0xdfff)) count++;
  }
  return count;
}

/** How many bytes a value takes as JSON. */
export const bytes = (value: unknown): number => utf8Bytes(JSON.stringify(value) ?? "");
