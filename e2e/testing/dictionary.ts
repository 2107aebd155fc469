/*
 * Merges the JSON files in one language's folder into a single record; where two files share a
 * key, the later one wins.
 */
import { readdirSync, readFileSync } from "node:fs";

/** The texts on screen, by their keys. */
export function dictionary(language: "en" | "ru"): Record<string, string> {
  const folder = new URL(`../../src/i18n/${language}/`, import.meta.url);
  const files = readdirSync(folder).map((name) => readFileSync(new URL(name, folder), "utf8"));
  return Object.assign({}, ...files.map((text) => JSON.parse(text)));
}
