import { readdirSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { defineConfig, mergeConfig } from "vite";
import page, { allTexts } from "./vite.config.ts";

const folder = fileURLToPath(new URL("./dev/", import.meta.url));

/** Builds the development pages, which the browser tests use and the product doesn't have. */
export default mergeConfig(
  page,
  defineConfig({
    resolve: { alias: allTexts },
    build: {
      outDir: "dist/dev",
      copyPublicDir: false,
      rolldownOptions: {
        input: readdirSync(folder)
          .filter((name) => name.endsWith(".html"))
          .map((name) => folder + name),
      },
    },
  }),
);
