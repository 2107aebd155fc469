import { newSecret, secretHash } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import { IdentityError } from "./errors";

/** Checks that a person was asked to pass before something sensitive. `token` is a hash. */
export const proofLayout = `
  CREATE TABLE proofs (
    token TEXT PRIMARY KEY, account TEXT, purpose TEXT, approved INTEGER DEFAULT 0,
    expiresAtMs INTEGER
  ) WITHOUT ROWID;
`;

export type Purpose = "sign_in" | "deletion";

const lifetimeMs = 30 * 60_000;

/** Asks for a check: the error to answer with. Its token becomes the proof once it is passed. */
export function demandProof(tx: Transaction, accountId: string, purpose: Purpose): IdentityError {
  const token = newSecret();
  tx.database.run("DELETE FROM proofs WHERE expiresAtMs <= ?", tx.now);
  tx.database.run(
    "INSERT INTO proofs (token, account, purpose, expiresAtMs) VALUES (?, ?, ?, ?)",
    secretHash(token),
    accountId,
    purpose,
    tx.now + lifetimeMs,
  );
  return new IdentityError("step_up_required", { details: { security_flow_token: token } });
}

/** The person passed the check. */
export function approveProof(tx: Transaction, token: string): void {
  tx.database.run("UPDATE proofs SET approved = 1 WHERE token = ?", secretHash(token));
}

/** Whether the token proves it; each one is good once. */
export function spendProof(
  tx: Transaction,
  token: string,
  accountId: string,
  purpose: Purpose,
): boolean {
  const used = tx.database.run(
    `DELETE FROM proofs
     WHERE token = ? AND account = ? AND purpose = ? AND approved = 1 AND expiresAtMs > ?`,
    secretHash(token),
    accountId,
    purpose,
    tx.now,
  );
  return used > 0;
}
