import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build, type Plugin } from "vite";
import type { KeptFile } from "../src/sw/plan.ts";
import { browsers } from "./browsers.ts";
import { DESKTOP_MODE } from "./desktop-page.ts";

const worker = fileURLToPath(new URL("../src/sw/worker.ts", import.meta.url));

type Chunk = {
  readonly type: "chunk" | "asset";
  readonly fileName: string;
  readonly name?: string;
  readonly imports?: readonly string[];
  readonly isEntry?: boolean;
};

/** What the page loads by itself: without the signed-in app and its texts it would be an empty one. */
const loadedParts = new Set(["signed-in-app", "texts-en", "texts-ru"]);

/** What every start needs, with all that it imports. */
function startingCode(bundle: Readonly<Record<string, Chunk>>): Set<string> {
  const found = new Set<string>();
  const add = (fileName: string) => {
    if (found.has(fileName)) return;
    found.add(fileName);
    for (const imported of bundle[fileName]?.imports ?? []) add(imported);
  };
  for (const { fileName, type, name, isEntry } of Object.values(bundle)) {
    if (type === "chunk" && (isEntry || loadedParts.has(name ?? ""))) add(fileName);
  }
  return found;
}

/**
 * Builds the service worker after the page, since it has to know the page's files: those that every
 * start needs are kept ahead, with the fonts, styles and icons. The rest stays once it was used.
 */
export function serviceWorker(): Plugin {
  return {
    name: "service-worker",
    // Files have none.
    apply: (_, { command, mode }) => command === "build" && mode !== DESKTOP_MODE,
    async writeBundle({ dir = "" }, bundle) {
      // The development pages have none.
      if (!("index.html" in bundle)) return;
      const code = startingCode(bundle as Readonly<Record<string, Chunk>>);
      const built = Object.keys(bundle).filter(
        (name) => code.has(name) || /\.(woff2|css|html)$/.test(name),
      );
      const besides = readdirSync(dir).filter((name) => /\.(png|svg|ico|webmanifest)$/.test(name));
      const revisionOf = (name: string) =>
        name.startsWith("assets/")
          ? ""
          : createHash("sha256")
              .update(readFileSync(join(dir, name)))
              .digest("hex")
              .slice(0, 12);
      const files: KeptFile[] = [...built, ...besides]
        .sort()
        .map((url) => ({ url, revision: revisionOf(url) }));
      await build({
        configFile: false,
        logLevel: "warn",
        publicDir: false,
        define: { __KEPT_FILES__: JSON.stringify(files) },
        build: {
          outDir: dir,
          emptyOutDir: false,
          target: browsers,
          rolldownOptions: { input: worker, output: { entryFileNames: "sw.js", format: "iife" } },
        },
      });
    },
  };
}
