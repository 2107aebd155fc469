import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

const source = fileURLToPath(new URL("../src/", import.meta.url));
const half = /\/i18n\/texts-(\w+)\.ts\?(start|later)$/;

/** `import type` brings no code. */
const imports = /^(?:import|export)\s(?!type\s)(?:[^"';]*?\sfrom\s)?"([^"]+)"/gm;
const laterImports = /\bimport\("([^"]+)"\)/g;
/** Types name keys that nobody shows there. */
const typesOfKeys = /\bKeyTail<[^>]*>/g;
/** What may be a key, or the beginning of one that ends with a value. */
const keys = /["'`]((?:ulmera|common)\.[\w.]+)/g;

const matches = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map(([, match = ""]) => match);

function fileOf(name: string, importer: string): string | undefined {
  if (!/^(@\/|\.)/.test(name)) return undefined;
  const path = name.startsWith("@/") ? join(source, name.slice(2)) : join(dirname(importer), name);
  return [path, `${path}.ts`, `${path}.tsx`].find(
    (file) => /\.tsx?$/.test(file) && existsSync(file),
  );
}

/**
 * The code behind the first screens: what starts the app, signing in, what all folders bring, and the
 * parts that files with a `startPart` or `lazyWork` load.
 */
function startCode(): ReadonlyMap<string, string> {
  const files = new Map<string, string>();
  const add = (file: string) => {
    if (files.has(file)) return;
    const code = readFileSync(file, "utf8");
    files.set(file, code);
    const names = matches(code, imports);
    if (/\b(loadStartPart|startPart|lazyWork)\(/.test(code))
      names.push(...matches(code, laterImports));
    for (const name of names) {
      const imported = fileOf(name, file);
      if (imported) add(imported);
    }
  };
  add(join(source, "app/main.tsx"));
  add(join(source, "sign-in/screens.ts"));
  for (const name of readdirSync(source, { recursive: true, encoding: "utf8" })) {
    if (/(^|\/)(brings|routes)\.tsx?$/.test(name)) add(join(source, name));
  }
  return files;
}

/**
 * Cuts each dictionary in two: most texts belong to screens that nobody sees at the start. Which ones
 * the first screens show is read in their code, so that no list has to be kept.
 */
export function startTexts(): Plugin {
  return {
    name: "start-texts",
    load(id) {
      const [, language = "", wanted] = half.exec(id) ?? [];
      if (!wanted) return null;
      const code = startCode();
      const named = [...code.values()].flatMap((text) =>
        matches(text.replace(typesOfKeys, ""), keys),
      );
      const exact = new Set(named);
      const beginnings = [...exact].map((name) => (name.endsWith(".") ? name : `${name}.`));
      const isOfStart = (key: string) =>
        exact.has(key.replace(/_(zero|one|few|many|other)$/, "")) ||
        beginnings.some((beginning) => key.startsWith(beginning));

      const folder = join(source, "i18n", language);
      const dictionaries = readdirSync(folder).map((name) => join(folder, name));
      const texts = dictionaries.flatMap((file) =>
        Object.entries(JSON.parse(readFileSync(file, "utf8"))),
      );
      for (const file of [...code.keys(), ...dictionaries]) this.addWatchFile(file);
      const chosen = texts.filter(([key]) => isOfStart(key) === (wanted === "start"));
      return `export default ${JSON.stringify(Object.fromEntries(chosen))}`;
    },
  };
}
