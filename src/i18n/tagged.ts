/** A stretch of a text: plain, or inside a `<tag>…</tag>`. */
export type TaggedPart = { tag: string | null; text: string };

/**
 * Splits a text at its tags and fills in the values afterwards, so that a value that looks like a
 * tag stays text. Tags don't nest.
 */
export function splitTagged(
  template: string,
  values: Record<string, string | number> = {},
): TaggedPart[] {
  const fill = (text: string) =>
    text.replace(/\{\{(\w+)\}\}/g, (whole, name: string) => String(values[name] ?? whole));
  const parts: TaggedPart[] = [];
  let end = 0;
  for (const match of template.matchAll(/<(\w+)>(.*?)<\/\1>/gs)) {
    if (match.index > end) parts.push({ tag: null, text: fill(template.slice(end, match.index)) });
    parts.push({ tag: match[1] ?? null, text: fill(match[2] ?? "") });
    end = match.index + match[0].length;
  }
  if (end < template.length) parts.push({ tag: null, text: fill(template.slice(end)) });
  return parts;
}
