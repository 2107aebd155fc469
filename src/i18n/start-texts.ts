import type { Resource } from "i18next";

/**
 * The texts that are there from the first moment: none, the page loads those of its language. Tests
 * and development pages don't wait for any, and are built with `all-texts` in place of this file.
 */
export const startTexts: Resource = {};
