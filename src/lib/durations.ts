/**
 * Milliseconds in a day of 24 hours, 86,400,000 of them.
 */
export const dayMs = 24 * 60 * 60 * 1000;
