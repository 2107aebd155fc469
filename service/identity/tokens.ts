import type { Clock } from "../core/clock";
import type { Database } from "../core/database";
import type { Caller } from "../core/methods";
import { secretKey } from "../core/secrets";
import { readClaims, signClaims } from "../core/signed-claims";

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
    return signClaims(this.#key, claims);
  }

  /** Who shows the token; null when it is malformed, forged or expired. */
  readToken(token: string): Caller | null {
    const claims = readClaims<Claims>(this.#key, token);
    if (!claims) return null;
    const { sub, sid, kind, exp, round } = claims;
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
