import type { Browser, LaunchOptions } from "@playwright/test";
import { test as base } from "./test";

/** Without a network, a browser wouldn't look for the service on its own machine. */
const callArguments = ["--allow-loopback-in-peer-connection"];
/** Lets a page play sound that nobody has pressed anything in yet. */
export const playsUnasked = "--autoplay-policy=no-user-gesture-required";

type Fixtures = { openBrowser: (...args: string[]) => Promise<Browser> };

/** Opens a browser for each person in a call: two pages of one may get no picture from its camera. */
export const test = base.extend<Fixtures>({
  openBrowser: async ({ playwright, launchOptions }, use) => {
    const browsers: Browser[] = [];
    await use(async (...args) => {
      const options: LaunchOptions = {
        ...launchOptions,
        args: [...(launchOptions.args ?? []), ...callArguments, ...args],
      };
      const browser = await playwright.chromium.launch(options);
      browsers.push(browser);
      return browser;
    });
    await Promise.all(browsers.map((browser) => browser.close()));
  },
});
