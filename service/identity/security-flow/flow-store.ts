import { dayMs, minuteMs } from "@/lib/durations";
import { hashWith, newSecret, sameText, secretHash } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import { IdentityError } from "../errors";
import { securityLink } from "../links";
import { blankFlow, type SecurityFlow } from "./steps";

/**
 * A flow can be reached by several tokens: that of the page which started it, and those of pages that
 * opened a mailed link. `continuations` are these links; `key` names the page that was the first.
 * Tokens, links and keys are kept as hashes only.
 */
export const securityFlowLayout = `
  CREATE TABLE security_flows (id TEXT PRIMARY KEY, account TEXT, body TEXT, expiresAtMs INTEGER)
    WITHOUT ROWID;
  CREATE INDEX security_flows_of_account ON security_flows (account);
  CREATE TABLE security_tokens (token TEXT PRIMARY KEY, flow TEXT) WITHOUT ROWID;
  CREATE TABLE continuations (token TEXT PRIMARY KEY, flow TEXT, key TEXT) WITHOUT ROWID;
`;

/**
 * Anybody may begin flows, and each new one clears away the old. Made at every start and no part of the
 * layout, since another layout would empty the databases that there are.
 */
export const securityFlowIndexes = `
  CREATE INDEX IF NOT EXISTS security_flows_by_end ON security_flows (expiresAtMs);
  CREATE INDEX IF NOT EXISTS security_tokens_of_flow ON security_tokens (flow);
  CREATE INDEX IF NOT EXISTS continuations_of_flow ON continuations (flow);
`;

/** Ended flows are kept for a while, so that an open page can still say what became of them. */
const keptMs = dayMs;

/** How long a flow waits: for somebody before the page, for one with a mail, and for support. */
export const patienceMs = { page: 30 * minuteMs, mail: 7 * dayMs, support: 30 * dayMs };

export type StoredFlow = { id: string; flow: SecurityFlow };

type Essentials = Pick<SecurityFlow, "scenario" | "accountId" | "language" | "page">;

/** A flow that nobody has a token of yet. */
export function createFlow(
  tx: Transaction,
  fields: Essentials & Partial<SecurityFlow>,
  waitsMs: number = patienceMs.page,
): StoredFlow {
  removeFlows(tx, "expiresAtMs < ?", tx.now - keptMs);
  const flow = { ...blankFlow, expiresAtMs: tx.now + waitsMs, ...fields };
  const stored = { id: tx.newId(), flow };
  saveFlow(tx, stored);
  return stored;
}

export function saveFlow(tx: Transaction, { id, flow }: StoredFlow): void {
  tx.database.run(
    "INSERT OR REPLACE INTO security_flows (id, account, body, expiresAtMs) VALUES (?, ?, ?, ?)",
    id,
    flow.accountId,
    JSON.stringify(flow),
    flow.expiresAtMs,
  );
}

function removeFlows(tx: Transaction, condition: string, value: string | number): void {
  const flows = `SELECT id FROM security_flows WHERE ${condition}`;
  tx.database.run(`DELETE FROM security_tokens WHERE flow IN (${flows})`, value);
  tx.database.run(`DELETE FROM continuations WHERE flow IN (${flows})`, value);
  tx.database.run(`DELETE FROM security_flows WHERE ${condition}`, value);
}

export const removeFlow = (tx: Transaction, id: string): void => removeFlows(tx, "id = ?", id);
export const removeFlowsOf = (tx: Transaction, accountId: string): void =>
  removeFlows(tx, "account = ?", accountId);

/** Ends what could go on without another proof, except the flow that is at work. */
export function endProvenFlows(tx: Transaction, accountId: string, atWork: string): void {
  const rows = tx.database.all<{ id: string }>(
    `SELECT id FROM security_flows WHERE account = ? AND id <> ? AND body ->> 'hasProvenContact'
      AND (body ->> 'status' = 'pending' OR body ->> 'outcome' = 'deletion_authorized')`,
    accountId,
    atWork,
  );
  for (const { id } of rows) removeFlow(tx, id);
}

export function readFlow(tx: Transaction, id: string): StoredFlow | undefined {
  const row = tx.database.one<{ body: string }>("SELECT body FROM security_flows WHERE id = ?", id);
  return row && { id, flow: JSON.parse(row.body) as SecurityFlow };
}

export function findFlow(tx: Transaction, token: string): StoredFlow | undefined {
  const row = tx.database.one<{ flow: string }>(
    "SELECT flow FROM security_tokens WHERE token = ?",
    secretHash(token),
  );
  return row && readFlow(tx, row.flow);
}

export function giveToken(tx: Transaction, flowId: string, token = newSecret()): string {
  const sql = "INSERT OR IGNORE INTO security_tokens (token, flow) VALUES (?, ?)";
  tx.database.run(sql, secretHash(token), flowId);
  return token;
}

/** A link for a mail that leads to the flow. */
export function linkToFlow(tx: Transaction, { id, flow }: StoredFlow): string {
  const continuation = newSecret();
  const sql = "INSERT INTO continuations (token, flow) VALUES (?, ?)";
  tx.database.run(sql, secretHash(continuation), id);
  return securityLink(flow.page, continuation);
}

/**
 * The token of the flow behind a link. The link is good for the page that opens it first; that page
 * gets the same token each time it asks, although none is stored.
 */
export function openLink(tx: Transaction, continuation: string, key: string): string {
  const link = tx.database.one<{ flow: string; key: string | null }>(
    "SELECT flow, key FROM continuations WHERE token = ?",
    secretHash(continuation),
  );
  if (!key || !link || (link.key && !sameText(link.key, secretHash(key)))) {
    throw new IdentityError("used_link");
  }
  const sql = "UPDATE continuations SET key = ? WHERE token = ?";
  tx.database.run(sql, secretHash(key), secretHash(continuation));
  return giveToken(tx, link.flow, hashWith(continuation, key));
}
