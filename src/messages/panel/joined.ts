/** What is known of these, in one line. */
export const joined = (...parts: readonly string[]): string => parts.filter(Boolean).join(" · ");
