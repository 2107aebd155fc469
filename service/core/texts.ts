import { invalid } from "./refusals";

/** A text that people write, without blanks around it. */
export function textOf(text: string, longest: number): string {
  const trimmed = text.trim();
  // Characters, not code units: nobody is refused for an emoji.
  if ([...trimmed].length > longest) throw invalid(`a text has more than ${longest} characters`);
  return trimmed;
}

/** A name or title: one line that says something. */
export function nameOf(text: string, longest: number): string {
  const name = textOf(text.replace(/\s+/g, " "), longest);
  if (!name) throw invalid("a name is missing");
  return name;
}
