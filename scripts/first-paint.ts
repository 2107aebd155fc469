import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { build, type Plugin } from "vite";
import { browsers } from "./browsers.ts";

const theme = (name: string) => fileURLToPath(new URL(`../src/ui/theme/${name}`, import.meta.url));

/** The background of each theme, and what the browser's own parts need to match it. */
function backgrounds(): string {
  const tokens = readFileSync(theme("../tokens.css"), "utf8");
  const rules = tokens.matchAll(
    /\.([\w-]+) \{\s*(color-scheme: \w+;)[^}]*?--background: ([^;]+);[^}]*?(--secondary: [^;]+)/g,
  );
  return Array.from(
    rules,
    ([, name, scheme, colour, bars]) => `html.${name}{${scheme}background:hsl(${colour});${bars}}`,
  ).join("\n");
}

async function script(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: "warn",
    build: {
      write: false,
      target: browsers,
      rolldownOptions: { input: theme("show-stored-theme.ts"), output: { format: "iife" } },
    },
  });
  if (!("output" in built)) throw new Error("One input makes one output");
  return built.output[0].code;
}

/**
 * Puts the colours of the chosen theme into the page's head: styles and scripts come later, and a
 * white page before them would flash.
 */
export const firstPaint = (): Plugin => ({
  name: "first-paint",
  transformIndexHtml: async () => [
    { tag: "style", children: backgrounds(), injectTo: "head" },
    { tag: "script", children: await script(), injectTo: "head" },
  ],
});
