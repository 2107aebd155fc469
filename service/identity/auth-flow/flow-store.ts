import { dayMs } from "@/lib/durations";
import { secretHash } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import { IdentityError } from "../errors";
import type { Flow } from "./steps";

/** `token` is a hash; `approvals` are addresses that may register although it takes a request. */
export const authFlowLayout = `
  CREATE TABLE auth_flows (token TEXT PRIMARY KEY, body TEXT, expiresAtMs INTEGER) WITHOUT ROWID;
  CREATE INDEX auth_flows_by_end ON auth_flows (expiresAtMs);
  CREATE INDEX auth_flows_of_account ON auth_flows (body ->> 'accountId');
  CREATE TABLE approvals (email TEXT PRIMARY KEY) WITHOUT ROWID;
`;

/** Ended flows are kept for a day, so that an open page can still say what became of them. */
const keptMs = dayMs;

export function saveFlow(tx: Transaction, token: string, flow: Flow): void {
  tx.database.run("DELETE FROM auth_flows WHERE expiresAtMs < ?", tx.now - keptMs);
  tx.database.run(
    "INSERT OR REPLACE INTO auth_flows (token, body, expiresAtMs) VALUES (?, ?, ?)",
    secretHash(token),
    JSON.stringify(flow),
    flow.expiresAtMs,
  );
}

export function loadFlow(tx: Transaction, token: string): Flow {
  const row = tx.database.one<{ body: string }>(
    "SELECT body FROM auth_flows WHERE token = ?",
    secretHash(token),
  );
  if (!row) throw new IdentityError("flow_not_found");
  return JSON.parse(row.body) as Flow;
}

export function deleteFlow(tx: Transaction, token: string): void {
  tx.database.run("DELETE FROM auth_flows WHERE token = ?", secretHash(token));
}

/** Ends what has begun with an account, and the links that would still open it. */
export function endAuthFlows(tx: Transaction, accountId: string): void {
  tx.database.run("DELETE FROM auth_flows WHERE body ->> 'accountId' = ?", accountId);
}

/** Links that have signed in and would do so again. */
export function endOpenedLinks(tx: Transaction, accountId: string): void {
  tx.database.run(
    "DELETE FROM auth_flows WHERE body ->> 'accountId' = ? AND body ->> 'status' = 'completed'",
    accountId,
  );
}

export function approveAccess(tx: Transaction, email: string): void {
  tx.database.run("INSERT OR IGNORE INTO approvals (email) VALUES (?)", email);
}

export const isAccessApproved = (tx: Transaction, email: string): boolean =>
  tx.database.one("SELECT email FROM approvals WHERE email = ?", email) !== undefined;
