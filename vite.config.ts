import { execFileSync } from "node:child_process";
import { statSync } from "node:fs";
import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import manifest from "./package.json" with { type: "json" };
import { analytics } from "./scripts/analytics.ts";
import { browsers } from "./scripts/browsers.ts";
import { compactSchema } from "./scripts/compact-schema.ts";
import { desktopPage } from "./scripts/desktop-page.ts";
import { firstPaint } from "./scripts/first-paint.ts";
import { fontPreload } from "./scripts/font-preload.ts";
import { pagePolicy } from "./scripts/page-policy.ts";
import { serviceWorker } from "./scripts/service-worker.ts";
import { startChunks } from "./scripts/start-chunks.ts";
import { startImages } from "./scripts/start-images.ts";
import { startTexts } from "./scripts/start-texts.ts";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The short hash of the commit that is built, and when it was made. */
function buildCommit(): string[] {
  try {
    return execFileSync("git", ["show", "--no-patch", "--format=%h %ct", "HEAD"], {
      cwd: here("."),
      encoding: "utf8",
      stdio: ["ignore", "pipe", "ignore"],
    })
      .trim()
      .split(" ");
  } catch {
    return [];
  }
}

const manifestMs = statSync(here("./package.json")).mtimeMs;

/**
 * Nothing of a build tells when it ran: the names of its files follow from what is in them, and the same
 * code built anew would be a new version to every page. Outside a checkout the package's file has a time.
 */
export const [commit = "", committedAt = Math.floor(manifestMs / 1000)] = buildCommit();

export const alias = {
  "@proto": here("./proto/gen"),
  "@": here("./src"),
};

/** By its name alone the router comes with the warnings that it has for developers. */
const finishedRouter = {
  "react-router": here("./node_modules/react-router/dist/production/index.mjs"),
};

/** For what shows texts without loading them first. */
export const allTexts = { "./start-texts": here("./src/i18n/all-texts.ts") };

/** Sheets of parts may come before the main one: its layers must have their order by then. */
const layerOrder: Plugin = {
  name: "layer-order",
  transformIndexHtml: () => [
    {
      tag: "style",
      children: "@layer properties, theme, base, components, utilities;",
      injectTo: "head-prepend",
    },
  ],
};

export default defineConfig({
  // Relative addresses: the desktop window loads the page from a file.
  base: "./",
  plugins: [
    react(),
    tailwindcss(),
    layerOrder,
    firstPaint(),
    startChunks(),
    startImages(),
    fontPreload(),
    startTexts(),
    compactSchema(),
    analytics(),
    desktopPage(),
    // Last: they look at the finished page.
    pagePolicy(),
    serviceWorker(),
  ],
  resolve: { alias: { ...alias, ...finishedRouter } },
  define: {
    __APP_VERSION__: JSON.stringify(manifest.version),
    __APP_COMMIT__: JSON.stringify(commit),
    __APP_BUILD__: Number(committedAt),
    __APP_BUILT_AT__: JSON.stringify(
      new Date(Number(committedAt) * 1000).toISOString().slice(0, 19).replace("T", " "),
    ),
  },
  build: {
    outDir: "dist/page",
    target: browsers,
    chunkSizeWarningLimit: 1200,
    modulePreload: { polyfill: false },
  },
  // Starts a worker from a file beside its own, which a bundle of dependencies would lack.
  optimizeDeps: { exclude: ["@ffmpeg/ffmpeg"] },
});
