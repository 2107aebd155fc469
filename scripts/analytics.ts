import { loadEnv, type Plugin } from "vite";

/**
 * Loads the web analytics that a build is told of: where its script lies, and what the site is called
 * there. Without both the page has none.
 */
export const analytics = (): Plugin => {
  let [address, site]: (string | undefined)[] = [];
  return {
    name: "analytics",
    apply: "build",
    configResolved({ mode, envDir }) {
      const env = loadEnv(mode, envDir || process.cwd());
      [address, site] = [env.VITE_ANALYTICS_URL, env.VITE_ANALYTICS_SITE_ID];
    },
    transformIndexHtml: () =>
      address && site
        ? [
            {
              tag: "script",
              attrs: {
                defer: true,
                src: address,
                "data-website-id": site,
                "data-before-send": "beforeSendAnalytics",
              },
              injectTo: "head",
            },
          ]
        : [],
  };
};
