import { createHash, createHmac, randomBytes, randomInt, timingSafeEqual } from "node:crypto";

/** A text that nobody can guess, for tokens and links. */
export const newSecret = (): string => randomBytes(32).toString("base64url");

/** Six digits for a person to type. */
export const newCode = (): string => String(randomInt(1_000_000)).padStart(6, "0");

/** What is stored of a secret. */
export const secretHash = (secret: string): string =>
  createHash("sha256").update(secret).digest("base64url");

/** What is stored of something short, such as a code: worthless without the secret beside it. */
export const hashWith = (secret: string | Uint8Array, text: string): string =>
  createHmac("sha256", secret).update(text).digest("base64url");

export function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
