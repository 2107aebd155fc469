import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import type { Fields } from "./ask";
import { IdentityError } from "./errors";

const derive = promisify<string, Uint8Array, number, ScryptOptions, Buffer>(scrypt);
const cost = { N: 16384, r: 8, p: 1 };

/** Salt and hash, as the account keeps them. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, 32, cost);
  return `${salt.toString("base64url")}.${hash.toString("base64url")}`;
}

export async function passwordMatches(password: string, stored: string): Promise<boolean> {
  const [salt = "", hash = ""] = stored.split(".");
  const right = Buffer.from(hash, "base64url");
  const given = await derive(password, Buffer.from(salt, "base64url"), 32, cost);
  return right.length === given.length && timingSafeEqual(right, given);
}

/** The hash of a password that somebody chose. */
export async function readNewPassword(fields: Fields, name: string): Promise<string> {
  const password = fields.text(name);
  if (password.length < 8) throw new IdentityError("weak_password");
  return hashPassword(password);
}
