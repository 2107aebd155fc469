import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import type { Fields } from "./ask";
import { IdentityError } from "./errors";

const scryptAsync = promisify<string, Uint8Array, number, ScryptOptions, Buffer>(scrypt);
const cost = { N: 16384, r: 8, p: 1 };

/** Each takes one of the four threads that also read files for everybody. */
const AT_ONCE = 2;
const MOST_WAITING = 100;
let underWay = 0;
const waiting: (() => void)[] = [];

/** Before a try is counted that nobody could look at. */
export function requireRoomForPassword(): void {
  if (waiting.length >= MOST_WAITING) throw new IdentityError("busy", { retryAfterSeconds: 5 });
}

async function derive(password: string, salt: Uint8Array): Promise<Buffer> {
  requireRoomForPassword();
  if (underWay < AT_ONCE) underWay++;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    return await scryptAsync(password, salt, 32, cost);
  } finally {
    // The place goes to whoever waits.
    const next = waiting.shift();
    if (next) next();
    else underWay--;
  }
}

/** Salt and hash, as the account keeps them. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt);
  return `${salt.toString("base64url")}.${hash.toString("base64url")}`;
}

export async function passwordMatches(password: string, stored: string): Promise<boolean> {
  const [salt = "", hash = ""] = stored.split(".");
  const right = Buffer.from(hash, "base64url");
  const given = await derive(password, Buffer.from(salt, "base64url"));
  return right.length === given.length && timingSafeEqual(right, given);
}

/** The hash of a password that somebody chose. */
export async function readNewPassword(fields: Fields, name: string): Promise<string> {
  const password = fields.text(name);
  if (password.length < 8) throw new IdentityError("weak_password");
  return hashPassword(password);
}
