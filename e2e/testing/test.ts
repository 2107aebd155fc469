import { test as base } from "@playwright/test";

/** Closes what a test opened in the browser: its pages would go on running beside the next tests. */
export const test = base.extend<{ closesItsPages: undefined }>({
  closesItsPages: [
    async ({ browser }, use) => {
      await use(undefined);
      await Promise.all(browser.contexts().map((context) => context.close()));
    },
    { auto: true },
  ],
});
