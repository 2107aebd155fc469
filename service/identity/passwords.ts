import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import type { Ask, Fields } from "./ask";
import { IdentityError } from "./errors";

const scryptAsync = promisify<string, Uint8Array, number, ScryptOptions, Buffer>(scrypt);
const cost = { N: 16384, r: 8, p: 1 };

/** Each takes one of the four threads that also read files for everybody. */
const AT_ONCE = 2;
/** From one side. */
const MOST_WAITING = 100;
let underWay = 0;
/** By who asks: each has a turn, so whoever tries passwords without end only keeps themselves waiting. */
const lines = new Map<string, (() => void)[]>();

/** Before a try is counted that nobody could look at. */
export function requireRoomForPassword(who: string): void {
  const isFull = (lines.get(who)?.length ?? 0) >= MOST_WAITING;
  if (isFull) throw new IdentityError("busy", { retryAfterSeconds: 5 });
}

const turnOf = (who: string): Promise<void> =>
  new Promise((resolve) => {
    const line = lines.get(who);
    if (line) line.push(resolve);
    else lines.set(who, [resolve]);
  });

/** Takes the next one out; their line goes behind the others. */
function nextInTurn(): (() => void) | undefined {
  const [first] = lines;
  if (!first) return undefined;
  const [who, line] = first;
  const next = line.shift();
  lines.delete(who);
  if (line.length > 0) lines.set(who, line);
  return next;
}

async function derive(who: string, password: string, salt: Uint8Array): Promise<Buffer> {
  requireRoomForPassword(who);
  if (underWay < AT_ONCE) underWay++;
  else await turnOf(who);
  try {
    return await scryptAsync(password, salt, 32, cost);
  } finally {
    // The place goes to whoever waits.
    const next = nextInTurn();
    if (next) next();
    else underWay--;
  }
}

/** Salt and hash, as the account keeps them. */
export async function hashPassword(password: string, who = ""): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(who, password, salt);
  return `${salt.toString("base64url")}.${hash.toString("base64url")}`;
}

export async function passwordMatches(
  password: string,
  stored: string,
  who: string,
): Promise<boolean> {
  const [salt = "", hash = ""] = stored.split(".");
  const right = Buffer.from(hash, "base64url");
  const given = await derive(who, password, Buffer.from(salt, "base64url"));
  return right.length === given.length && timingSafeEqual(right, given);
}

/** The hash of a password that somebody chose. */
export async function readNewPassword(
  { me, client }: Ask,
  fields: Fields,
  name: string,
): Promise<string> {
  const password = fields.text(name);
  if (password.length < 8) throw new IdentityError("weak_password");
  return hashPassword(password, me || client.ip);
}
