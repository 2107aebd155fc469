import { readdirSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

const folder = fileURLToPath(new URL("../public/start/", import.meta.url));

/** Names in the page's head what iOS shows while the installed app starts, by screen. */
export function startImages(): Plugin {
  return {
    name: "start-images",
    transformIndexHtml: () =>
      readdirSync(folder).flatMap((file) => {
        const [, width, height, density, orientation] =
          /^(\d+)x(\d+)@(\d)-(\w+)\.png$/.exec(file) ?? [];
        if (!orientation) return [];
        const media = [
          `(device-width: ${width}px)`,
          `(device-height: ${height}px)`,
          `(-webkit-device-pixel-ratio: ${density})`,
          `(orientation: ${orientation})`,
        ].join(" and ");
        const attrs = { rel: "apple-touch-startup-image", href: `./start/${file}`, media };
        return { tag: "link", attrs, injectTo: "head" as const };
      }),
  };
}
