import { defineConfig } from "vite";
import { alias } from "./vite.config.ts";

/** Bundles the local service for Node; packages stay outside the bundle. */
export default defineConfig({
  resolve: { alias },
  build: {
    ssr: true,
    copyPublicDir: false,
    outDir: "dist/service",
    target: "node20",
    emptyOutDir: true,
    rolldownOptions: { input: ["service/main.ts", "service/check.ts"] },
  },
});
