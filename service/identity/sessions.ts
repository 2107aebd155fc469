import type { Engine } from "../core/engine";
import { hashWith, newSecret, secretHash, secretKey } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import type { Reader } from "./accounts";
import { IdentityError } from "./errors";
import type { AccessTokens } from "./tokens";

/**
 * `refresh` and `previous` are hashes of the session's refresh token and of the one before it,
 * which counts until somebody shows what came with its successor. `round` counts the replacements.
 */
export const sessionLayout = `
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY, account TEXT, refresh TEXT, previous TEXT, round INTEGER DEFAULT 0,
    device TEXT, deviceName TEXT, userAgent TEXT, ip TEXT, activeAtMs INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX sessions_of_account ON sessions (account);
`;

export type SessionRow = {
  id: string;
  account: string;
  refresh: string;
  previous: string | null;
  round: number;
  device: string | null;
  deviceName: string;
  userAgent: string;
  ip: string;
  activeAtMs: number;
};

/** Where a request comes from. */
export type Client = { deviceName: string; userAgent: string; ip: string };

export type TokenSet = {
  access_token: string;
  refresh_token: string;
  token_type: "Bearer";
  expires_in: number;
};

export const sessionsOf = ({ database }: Reader, accountId: string): SessionRow[] =>
  database.all<SessionRow>(
    "SELECT * FROM sessions WHERE account = ? ORDER BY activeAtMs DESC, id DESC",
    accountId,
  );

/** Ends a session everywhere: its refresh token, its connections and the pages that show it. */
export function endSession(tx: Transaction, { id, account }: SessionRow): void {
  tx.database.run("DELETE FROM sessions WHERE id = ?", id);
  tx.database.run("INSERT INTO ended_sessions (id) VALUES (?)", id);
  tx.toUser(account, { case: "sessionRevoked", value: { sessionId: id } });
  tx.outcome.endedSessions.push(id);
}

export function endSessions(tx: Transaction, accountId: string, exceptId = ""): SessionRow[] {
  const ended = sessionsOf(tx, accountId).filter(({ id }) => id !== exceptId);
  for (const session of ended) endSession(tx, session);
  return ended;
}

/**
 * Sessions and their refresh tokens. Each token is computed from the one before it, so a client
 * that lost an answer gets the very same successor again although none of them is stored.
 */
export class Sessions {
  readonly #tokens: AccessTokens;
  readonly #key: Uint8Array;
  /** How long access tokens live. */
  lifetimeSeconds = 900;
  /** A used refresh token is refused at once, whether or not its answer arrived. */
  isStrict = false;

  constructor({ database }: Engine, tokens: AccessTokens) {
    this.#tokens = tokens;
    this.#key = secretKey(database, "refreshTokens");
    tokens.onFirstUse = (id, round) => {
      database.run(
        "UPDATE sessions SET previous = NULL WHERE id = ? AND round = ? AND previous IS NOT NULL",
        id,
        round,
      );
    };
  }

  /** Begins a session. Whoever holds the seed can ask for its first tokens again. */
  start(tx: Transaction, account: string, client: Client, seed = newSecret()): string {
    const id = tx.newId();
    tx.database.run(
      `INSERT INTO sessions (id, account, refresh, deviceName, userAgent, ip, activeAtMs)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      id,
      account,
      secretHash(this.#next(id, seed)),
      client.deviceName,
      client.userAgent,
      client.ip,
      tx.now,
    );
    return id;
  }

  /** The first tokens of a session; none once they were replaced or the session ended. */
  firstTokens(tx: Transaction, sessionId: string, seed: string): TokenSet | undefined {
    const session = this.#find(tx, sessionId);
    return session?.round === 0
      ? this.#tokenSet(tx, session, this.#next(sessionId, seed))
      : undefined;
  }

  refresh(tx: Transaction, refreshToken: string, client: Client): TokenSet & { account: string } {
    const [id = "", secret = ""] = refreshToken.split(".");
    const session = this.#find(tx, id);
    if (!session)
      throw new IdentityError(this.#tokens.isRevoked(id) ? "token_revoked" : "invalid_grant");
    const next = this.#next(id, secret);
    const hash = secretHash(secret);
    if (hash === session.refresh) {
      session.round++;
      tx.database.run(
        "UPDATE sessions SET refresh = ?, previous = ?, round = ? WHERE id = ?",
        secretHash(next),
        hash,
        session.round,
        id,
      );
    } else if (hash !== session.previous || this.isStrict) {
      throw new IdentityError("invalid_grant");
    }
    tx.database.run(
      "UPDATE sessions SET userAgent = ?, ip = ?, activeAtMs = ? WHERE id = ?",
      client.userAgent,
      client.ip,
      tx.now,
      id,
    );
    return { ...this.#tokenSet(tx, session, next), account: session.account };
  }

  #find(tx: Transaction, id: string): SessionRow | undefined {
    return tx.database.one<SessionRow>("SELECT * FROM sessions WHERE id = ?", id);
  }

  #next(sessionId: string, secret: string): string {
    return hashWith(this.#key, `${sessionId}.${secret}`);
  }

  #tokenSet(tx: Transaction, { id, account, round }: SessionRow, secret: string): TokenSet {
    return {
      access_token: this.#tokens.makeToken({
        userId: account,
        sessionId: id,
        kind: "user",
        expiresAtMs: tx.now + this.lifetimeSeconds * 1000,
        round,
      }),
      refresh_token: `${id}.${secret}`,
      token_type: "Bearer",
      expires_in: this.lifetimeSeconds,
    };
  }
}
