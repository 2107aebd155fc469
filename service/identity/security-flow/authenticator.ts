import { createHmac } from "node:crypto";

/** Codes of authenticator apps: they change every 30 seconds and follow from a shared secret. */
const periodMs = 30_000;

export const periodOf = (now: number): number => Math.floor(now / periodMs);

export function authenticatorCode(secret: string, period: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(period));
  const digest = createHmac("sha1", Buffer.from(secret, "base64url")).update(counter).digest();
  const offset = (digest.at(-1) ?? 0) & 15;
  const number = digest.readUInt32BE(offset) & 0x7fffffff;
  return String(number % 1_000_000).padStart(6, "0");
}
