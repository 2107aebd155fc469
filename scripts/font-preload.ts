import type { Plugin } from "vite";

/** What nearly every screen is written in. The others load when a letter of theirs is drawn. */
const firstFonts = /\/(?:open-sans|manrope)-(?:latin|cyrillic)\.woff2$/;

/** Lets the browser fetch the fonts together with the styles that name them. */
export const fontPreload = (): Plugin => ({
  name: "font-preload",
  transformIndexHtml: {
    order: "post",
    handler: (_, { bundle = {} }) =>
      Object.values(bundle)
        .filter((file) => file.type === "asset")
        .filter(({ originalFileNames }) => originalFileNames.some((name) => firstFonts.test(name)))
        .map(({ fileName }) => ({
          tag: "link",
          attrs: {
            rel: "preload",
            as: "font",
            type: "font/woff2",
            crossorigin: true,
            href: `./${fileName}`,
          },
          injectTo: "head",
        })),
  },
});
