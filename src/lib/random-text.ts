/** Tells apart what lives at the same time; no secret. Digits and small letters. */
export const randomText = (length = 9): string =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join("");
