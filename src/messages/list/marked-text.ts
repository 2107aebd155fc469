/**
 * Splits a text round the part that it marks with double square brackets: the last pair counts. A
 * text without one is all "before".
 */
export function splitMarkedText(text: string): [before: string, marked: string, after: string] {
  const start = text.lastIndexOf("[[");
  const end = start < 0 ? -1 : text.indexOf("]]", start + 3);
  if (end < 0) return [text, "", ""];
  return [text.slice(0, start), text.slice(start + 2, end), text.slice(end + 2)];
}

// No keyboard writes these.
const [nameStart, nameEnd] = ["\uE000", "\uE001"];

/** Marks a name, so that it can be found in the sentence that it is put into. */
export const markedName = (name: string): string => nameStart + name + nameEnd;

/** The pieces of a sentence, names apart. */
export const splitNames = (text: string): { text: string; isName: boolean }[] =>
  text.split(nameStart).flatMap((part, index) => {
    const end = index === 0 ? -1 : part.indexOf(nameEnd);
    if (end < 0) return part ? [{ text: part, isName: false }] : [];
    const rest = part.slice(end + 1);
    const name = { text: part.slice(0, end), isName: true };
    return rest ? [name, { text: rest, isName: false }] : [name];
  });
