/** What a search compares, every character in its place: "Ёлка" is found by "елка" as well. */
const asSought = (text: string): string =>
  text
    .replace(/\S/gu, (sign) => {
      const small = sign.toLowerCase();
      return small.length === sign.length ? small : sign;
    })
    .replaceAll("ё", "е");

const wordsOf = (query: string): string[] => asSought(query).split(/\s+/).filter(Boolean);

export type FoundSpan = readonly [start: number, end: number];

/** Where the words of a search stand in a text, wherever each of them does. */
export function foundSpans(text: string, query: string): FoundSpan[] {
  const place = asSought(text);
  const spans: [number, number][] = [];
  for (const word of wordsOf(query)) {
    for (let at = place.indexOf(word); at >= 0; at = place.indexOf(word, at + word.length)) {
      spans.push([at, at + word.length]);
    }
  }
  spans.sort(([a], [b]) => a - b);
  const apart: [number, number][] = [];
  for (const [start, end] of spans) {
    const last = apart.at(-1);
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else apart.push([start, end]);
  }
  return apart;
}

/** A text in pieces, its found words apart. */
export function splitFound(text: string, query: string): { text: string; isFound: boolean }[] {
  const pieces: { text: string; isFound: boolean }[] = [];
  let from = 0;
  for (const [start, end] of foundSpans(text, query)) {
    if (start > from) pieces.push({ text: text.slice(from, start), isFound: false });
    pieces.push({ text: text.slice(start, end), isFound: true });
    from = end;
  }
  if (from < text.length) pieces.push({ text: text.slice(from), isFound: false });
  return pieces;
}

/** So much of a text is in view in two short lines. */
const inViewLength = 70;

/** The places of a long text where the words stand, each with its neighbours; null when its beginning shows them. */
export function foundExcerpt(text: string, query: string): string | null {
  const parts = text.trim().split(/\s+/);
  const place = parts.map(asSought);
  const sought = wordsOf(query);
  const hits = sought.map((word) => place.findIndex((part) => part.includes(word)));
  const last = Math.max(-1, ...hits);
  if (parts.slice(0, last + 1).join(" ").length <= inViewLength) return null;
  const reach = sought.length > 2 ? 1 : 2;
  let excerpt = "";
  let isGap = false;
  parts.forEach((part, index) => {
    // What follows the last one fills the lines.
    const isNear = hits.some((hit) => hit >= 0 && Math.abs(hit - index) <= reach) || index > last;
    if (isNear) excerpt += `${isGap ? "… " : ""}${part} `;
    isGap = !isNear;
  });
  return excerpt.slice(0, 4 * inViewLength).trimEnd();
}
