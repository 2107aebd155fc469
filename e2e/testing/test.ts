import { type BrowserContext, test as base, expect } from "@playwright/test";

/**
 * Closes what a test opened in the browser: its pages would go on running beside the next tests. Fails
 * when a page tried to load or run what its policy forbids.
 */
export const test = base.extend<{ closesItsPages: undefined }>({
  closesItsPages: [
    async ({ browser }, use) => {
      const violations: string[] = [];
      const watch = (context: BrowserContext) =>
        context.on("console", (message) => {
          if (message.text().includes("Content Security Policy")) violations.push(message.text());
        });
      for (const context of browser.contexts()) watch(context);
      browser.on("context", watch);
      await use(undefined);
      browser.off("context", watch);
      await Promise.all(browser.contexts().map((context) => context.close()));
      expect(violations).toEqual([]);
    },
    { auto: true },
  ],
});
