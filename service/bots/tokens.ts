import { randomUUID } from "node:crypto";
import { dayMs } from "@/lib/durations";
import type { Transaction } from "../core/transaction";
import { endSession } from "../identity/sessions";
import type { AccessTokens } from "../identity/tokens";

/**
 * `bot_tokens` names the session of each bot's one valid token; the token itself is kept nowhere.
 * `bot_cursors`: how far a bot has worked through its streams.
 */
export const botLayout = `
  CREATE TABLE bot_tokens (bot TEXT PRIMARY KEY, session TEXT) WITHOUT ROWID;
  CREATE TABLE bot_cursors (bot TEXT, stream TEXT, cursor BLOB, PRIMARY KEY (bot, stream))
    WITHOUT ROWID;
`;

/** A bot's token is good until it is replaced. */
const lifetimeMs = 100 * 365 * dayMs;

/** Makes a token in place of the one before, which stops working at once. */
export function replaceToken(tx: Transaction, tokens: AccessTokens, botId: string): string {
  endToken(tx, botId);
  const sessionId = randomUUID();
  tx.database.run("INSERT INTO bot_tokens (bot, session) VALUES (?, ?)", botId, sessionId);
  const expiresAtMs = tx.now + lifetimeMs;
  return tokens.makeToken({ userId: botId, sessionId, kind: "bot", expiresAtMs });
}

export function endToken(tx: Transaction, botId: string): void {
  const row = tx.database.one<{ session: string }>(
    "DELETE FROM bot_tokens WHERE bot = ? RETURNING session",
    botId,
  );
  if (row) endSession(tx, { id: row.session, account: botId });
}
