import type { Clock } from "../core/clock";
import type { Database } from "../core/database";
import type { Caller } from "../core/methods";
import { hashWith, sameText, secretKey } from "../core/secrets";

/** Sessions that were ended; their access tokens stay well-formed until they expire. */
export const tokenLayout = `
  CREATE TABLE ended_sessions (id TEXT PRIMARY KEY) WITHOUT ROWID;
`;

type Claims = { sub: string; sid: string; kind: Caller["kind"]; exp: number; round: number };
type NewToken = Caller & {
  expiresAtMs: number;
  /** How often the session's refresh token had been replaced; 0 where there is none. */
  round?: number;
};

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const header = encode({ alg: "HS256", typ: "JWT" });

/** Makes and reads access tokens: JWTs whose `sid` also the client reads. */
export class AccessTokens {
  readonly #database: Database;
  readonly #clock: Clock;
  readonly #key: Uint8Array;
  /** By session: the last round of which a token was shown. */
  readonly #shown = new Map<string, number>();
  /** By session: the last round whose tokens a test let expire early. */
  readonly #expired = new Map<string, number>();
  /** Told when the first token of a round is shown: its answer has arrived. */
  onFirstUse: (sessionId: string, round: number) => void = () => {};

  constructor({ database, clock }: { database: Database; clock: Clock }) {
    this.#database = database;
    this.#clock = clock;
    this.#key = secretKey(database, "accessTokens");
  }

  makeToken({ userId, sessionId, kind, expiresAtMs, round = 0 }: NewToken): string {
    const claims: Claims = { sub: userId, sid: sessionId, kind, exp: expiresAtMs / 1000, round };
    const signed = `${header}.${encode(claims)}`;
    return `${signed}.${hashWith(this.#key, signed)}`;
  }

  /** Who shows the token; null when it is malformed, forged or expired. */
  readToken(token: string): Caller | null {
    const end = token.lastIndexOf(".");
    const signed = token.slice(0, end);
    if (!sameText(token.slice(end + 1), hashWith(this.#key, signed))) return null;
    // Only this class signs with the key, so what follows is as `makeToken` wrote it.
    const payload = Buffer.from(signed.slice(header.length + 1), "base64url").toString();
    const { sub, sid, kind, exp, round } = JSON.parse(payload) as Claims;
    if (exp * 1000 <= this.#clock.now() || round <= (this.#expired.get(sid) ?? -1)) return null;
    if (round > (this.#shown.get(sid) ?? -1)) {
      this.onFirstUse(sid, round);
      this.#shown.set(sid, round);
    }
    return { userId: sub, sessionId: sid, kind };
  }

  isRevoked(sessionId: string): boolean {
    const row = this.#database.one("SELECT id FROM ended_sessions WHERE id = ?", sessionId);
    return row !== undefined;
  }

  /** Lets the session's tokens expire now, up to those of a round. */
  expire(sessionId: string, round: number): void {
    this.#expired.set(sessionId, round);
  }
}
