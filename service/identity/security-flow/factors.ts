import { hashWith, newSecret, sameText, secretHash, secretKey } from "../../core/secrets";
import type { Transaction } from "../../core/transaction";
import type { Account } from "../accounts";
import { maskPhone } from "../masks";
import { authenticatorCode, periodOf } from "./authenticator";
import type { Passkey } from "./passkeys";

/**
 * What people prove themselves with beside their address. `value` is a passkey, or the hash of a
 * recovery code. `used`: the period of an authenticator's last code.
 */
export const factorLayout = `
  CREATE TABLE factors (
    id TEXT PRIMARY KEY, account TEXT, type TEXT, value TEXT, used INTEGER DEFAULT 0
  ) WITHOUT ROWID;
  CREATE INDEX factors_of_account ON factors (account);
`;

type FactorType = "totp" | "passkey" | "recovery_code";
type FactorRow = { id: string; type: FactorType; value: string };

export const factorsOf = ({ database }: Transaction, accountId: string): FactorRow[] =>
  database.all<FactorRow>("SELECT * FROM factors WHERE account = ? ORDER BY id", accountId);

export function addFactor(
  tx: Transaction,
  accountId: string,
  type: FactorType,
  value: string,
): string {
  const id = tx.newId();
  const sql = "INSERT INTO factors (id, account, type, value) VALUES (?, ?, ?, ?)";
  tx.database.run(sql, id, accountId, type, value);
  return id;
}

export const passkeysOf = (factors: readonly FactorRow[]): Passkey[] =>
  factors.flatMap(({ type, value }) => (type === "passkey" ? (JSON.parse(value) as Passkey) : []));

/** The phone gets codes only when the person wants to be asked for one. */
export const hasPhoneFactor = ({ phone, secondFactor }: Account): boolean =>
  phone !== null && secondFactor === 1;

/** What the person can choose from. All passkeys are one entry: the browser lets them choose. */
export function offeredFactors(account: Account, factors: readonly FactorRow[]) {
  const apps = factors.filter(({ type }) => type === "totp");
  return [
    ...apps.map(({ id, type }) => ({ id, type, hint: "" })),
    ...(factors.some(({ type }) => type === "passkey")
      ? [{ id: "passkey", type: "passkey", hint: "" }]
      : []),
    ...(hasPhoneFactor(account)
      ? [{ id: "phone", type: "sms", hint: maskPhone(account.phone ?? "") }]
      : []),
  ];
}

/** What an authenticator app makes its codes of. It's computed, so that it's stored nowhere. */
const authenticatorSecret = ({ database }: Transaction, factorId: string): string =>
  hashWith(secretKey(database, "authenticators"), factorId);

/** Whether an authenticator shows this code now, or showed it a moment ago. Each is good once. */
export function spendAuthenticatorCode(
  tx: Transaction,
  { type, id }: FactorRow,
  code: string,
): boolean {
  const now = periodOf(tx.now);
  const secret = authenticatorSecret(tx, id);
  // Clocks differ a little.
  const period = [now, now - 1, now + 1].find((at) =>
    sameText(authenticatorCode(secret, at), code),
  );
  if (type !== "totp" || period === undefined) return false;
  const sql = "UPDATE factors SET used = ? WHERE id = ? AND used < ?";
  return tx.database.run(sql, period, id, period) > 0;
}

export function spendRecoveryCode(tx: Transaction, accountId: string, code: string): boolean {
  const sql = "DELETE FROM factors WHERE account = ? AND type = 'recovery_code' AND value = ?";
  return tx.database.run(sql, accountId, secretHash(code)) > 0;
}

/** An authenticator app as it's set up: its secret, and codes for the day when it's lost. */
export function addAuthenticator(tx: Transaction, accountId: string) {
  const secret = authenticatorSecret(tx, addFactor(tx, accountId, "totp", ""));
  const recoveryCodes = [1, 2].map(() => newSecret().slice(0, 12));
  for (const code of recoveryCodes) addFactor(tx, accountId, "recovery_code", secretHash(code));
  return { secret, recoveryCodes };
}
