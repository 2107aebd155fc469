import { createHmac, timingSafeEqual } from "node:crypto";
import type { Clock } from "../core/clock";
import type { Database } from "../core/database";
import type { Caller } from "../core/methods";
import { secretKey } from "../core/secrets";

/** Sessions that were ended; their access tokens stay well-formed until they expire. */
export const tokenLayout = `
  CREATE TABLE ended_sessions (id TEXT PRIMARY KEY) WITHOUT ROWID;
`;

type Claims = { sub: string; sid: string; kind: Caller["kind"]; exp: number };

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const header = encode({ alg: "HS256", typ: "JWT" });

/** Makes and reads access tokens: JWTs whose `sid` also the client reads. */
export class AccessTokens {
  readonly #database: Database;
  readonly #clock: Clock;
  readonly #key: Uint8Array;

  constructor({ database, clock }: { database: Database; clock: Clock }) {
    this.#database = database;
    this.#clock = clock;
    this.#key = secretKey(database, "accessTokens");
  }

  makeToken({ userId, sessionId, kind, expiresAtMs }: Caller & { expiresAtMs: number }): string {
    const claims: Claims = { sub: userId, sid: sessionId, kind, exp: expiresAtMs / 1000 };
    const signed = `${header}.${encode(claims)}`;
    return `${signed}.${this.#sign(signed)}`;
  }

  /** Who shows the token; null when it is malformed, forged or expired. */
  readToken(token: string): Caller | null {
    const end = token.lastIndexOf(".");
    const signed = token.slice(0, end);
    const [given, right] = [Buffer.from(token.slice(end + 1)), Buffer.from(this.#sign(signed))];
    if (given.length !== right.length || !timingSafeEqual(given, right)) return null;
    // Only this class signs with the key, so what follows is as `makeToken` wrote it.
    const payload = Buffer.from(signed.slice(header.length + 1), "base64url").toString();
    const { sub, sid, kind, exp } = JSON.parse(payload) as Claims;
    return exp * 1000 > this.#clock.now() ? { userId: sub, sessionId: sid, kind } : null;
  }

  isRevoked(sessionId: string): boolean {
    const row = this.#database.one("SELECT id FROM ended_sessions WHERE id = ?", sessionId);
    return row !== undefined;
  }

  #sign(text: string): string {
    return createHmac("sha256", this.#key).update(text).digest("base64url");
  }
}
