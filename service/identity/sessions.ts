import type { Engine } from "../core/engine";
import { hashWith, sameText, secretKey } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import type { Reader } from "./accounts";
import { endOpenedLinks } from "./auth-flow/flow-store";
import { IdentityError } from "./errors";
import type { AccessTokens } from "./tokens";

/**
 * `round`: how often the refresh token was replaced. `arrived`: the last round of which the client has
 * shown something, so that its answer can't have got lost.
 */
export const sessionLayout = `
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY, account TEXT, round INTEGER DEFAULT 0, arrived INTEGER DEFAULT -1,
    device TEXT, deviceName TEXT, userAgent TEXT, ip TEXT, activeAtMs INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX sessions_of_account ON sessions (account);
`;

export type SessionRow = {
  id: string;
  account: string;
  round: number;
  arrived: number;
  device: string | null;
  deviceName: string;
  userAgent: string;
  ip: string;
  activeAtMs: number;
};

const MOST_SESSIONS = 200;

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

/**
 * Ends a session everywhere: its refresh token, its connections and the pages that show it. Whoever signs
 * out at a computer of others leaves there the address of the link that signed them in.
 */
export function endSession(
  tx: Transaction,
  { id, account }: Pick<SessionRow, "id" | "account">,
): void {
  tx.database.run("DELETE FROM sessions WHERE id = ?", id);
  endOpenedLinks(tx, account);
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
 * Sessions and their refresh tokens. Each token is good once. It is computed from its session and
 * round, so a client that lost an answer gets the very same successor again, and a used token is known
 * as such: somebody else has it too, and the session ends for both.
 */
export class Sessions {
  readonly #tokens: AccessTokens;
  readonly #key: Uint8Array;
  /** How long access tokens live. */
  lifetimeSeconds = 900;
  /** A used refresh token counts as stolen at once, whether or not its answer arrived. */
  isStrict = false;

  constructor({ database }: Engine, tokens: AccessTokens) {
    this.#tokens = tokens;
    this.#key = secretKey(database, "refreshTokens");
    tokens.onFirstUse = (id, round) => {
      const sql = "UPDATE sessions SET arrived = ? WHERE id = ? AND arrived < ?";
      database.run(sql, round, id, round);
    };
  }

  /** Of somebody who has very many, the one that was silent for longest ends. */
  start(tx: Transaction, account: string, client: Client): string {
    const id = tx.newId();
    tx.database.run(
      `INSERT INTO sessions (id, account, deviceName, userAgent, ip, activeAtMs)
       VALUES (?, ?, ?, ?, ?, ?)`,
      id,
      account,
      client.deviceName,
      client.userAgent,
      client.ip,
      tx.now,
    );
    for (const session of sessionsOf(tx, account).slice(MOST_SESSIONS)) endSession(tx, session);
    return id;
  }

  /** The client has got its first tokens and shown them: whoever comes now is another one. */
  isTaken(tx: Transaction, sessionId: string): boolean {
    const session = this.#find(tx, sessionId);
    return session !== undefined && (session.arrived >= 0 || session.round > 0);
  }

  /** The first tokens of a session; none once they were replaced or the session ended. */
  firstTokens(tx: Transaction, sessionId: string): TokenSet | undefined {
    const session = this.#find(tx, sessionId);
    return session?.round === 0 ? this.#tokenSet(tx, session) : undefined;
  }

  /** An error that is returned keeps what it did to the session. */
  refresh(
    tx: Transaction,
    refreshToken: string,
    client: Client,
  ): (TokenSet & { account: string }) | IdentityError {
    const [id = "", number = "", secret = ""] = refreshToken.split(".");
    const session = this.#find(tx, id);
    if (!session) {
      return new IdentityError(this.#tokens.isRevoked(id) ? "token_revoked" : "invalid_grant");
    }
    const round = Number(number);
    if (!sameText(secret, this.#secret(id, round))) return new IdentityError("invalid_grant");
    const isUnanswered =
      round === session.round - 1 && session.arrived < session.round && !this.isStrict;
    if (round === session.round) session.round++;
    else if (!isUnanswered) {
      endSession(tx, session);
      return new IdentityError("token_revoked");
    }
    tx.database.run(
      "UPDATE sessions SET round = ?, userAgent = ?, ip = ?, activeAtMs = ? WHERE id = ?",
      session.round,
      client.userAgent,
      client.ip,
      tx.now,
      id,
    );
    return { ...this.#tokenSet(tx, session), account: session.account };
  }

  #find(tx: Transaction, id: string): SessionRow | undefined {
    return tx.database.one<SessionRow>("SELECT * FROM sessions WHERE id = ?", id);
  }

  #secret(sessionId: string, round: number): string {
    return hashWith(this.#key, `${sessionId}.${round}`);
  }

  #tokenSet(tx: Transaction, { id, account, round }: SessionRow): TokenSet {
    return {
      access_token: this.#tokens.makeToken({
        userId: account,
        sessionId: id,
        kind: "user",
        expiresAtMs: tx.now + this.lifetimeSeconds * 1000,
        round,
      }),
      refresh_token: `${id}.${round}.${this.#secret(id, round)}`,
      token_type: "Bearer",
      expires_in: this.lifetimeSeconds,
    };
  }
}
