const withoutCase = (text: string): string => text.toLowerCase().replaceAll("ё", "е");

/** Whether what somebody types to find it is part of a text: "Алёна" is found by "алена" as well. */
export const holdsSought = (text: string, typed: string): boolean =>
  withoutCase(text).includes(withoutCase(typed));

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
