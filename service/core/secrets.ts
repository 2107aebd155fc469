import { createHash, createHmac, randomBytes, randomInt, timingSafeEqual } from "node:crypto";
import type { Database } from "./database";

/** A key that lies in the database and is made at its first use: it lives as long as the data. */
export function secretKey(database: Database, name: string): Uint8Array {
  const read = () =>
    database.one<{ value: Uint8Array }>('SELECT value FROM "values" WHERE name = ?', name)?.value;
  const known = read();
  if (known) return known;
  const made = randomBytes(32);
  database.run('INSERT INTO "values" (name, value) VALUES (?, ?)', name, made);
  return made;
}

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
