import type { Transaction } from "../core/transaction";
import type { Account } from "./accounts";
import type { Ask } from "./ask";
import type { Language } from "./errors";
import { passwordMatches } from "./passwords";
import type { Handlers } from "./routes";

export const incidentLayout = `
  CREATE TABLE incidents (id TEXT PRIMARY KEY, account TEXT, reason TEXT, createdAtMs INTEGER)
    WITHOUT ROWID;
  CREATE INDEX incidents_of_account ON incidents (account);
`;

/** Why something is reported, as the person reads it. */
const reasons = {
  unfamiliar_device: { ru: "Вход с незнакомого устройства", en: "Sign-in on an unfamiliar device" },
  failed_sign_ins: {
    ru: "Несколько неверных паролей подряд",
    en: "Several wrong passwords in a row",
  },
} as const satisfies Record<string, Record<Language, string>>;
type Reason = keyof typeof reasons;
type IncidentRow = { id: string; reason: Reason; createdAtMs: number };

const failuresOfIncident = 5;

export function reportIncident(tx: Transaction, accountId: string, reason: Reason): void {
  tx.database.run(
    "INSERT INTO incidents (id, account, reason, createdAtMs) VALUES (?, ?, ?, ?)",
    tx.newId(),
    accountId,
    reason,
    tx.now,
  );
}

/** Whether the password is the account's. Wrong ones are counted until a right one comes. */
export async function checkPassword(
  { transact }: Pick<Ask, "transact">,
  account: Account,
  password: string,
): Promise<boolean> {
  const isRight = await passwordMatches(password, account.password);
  transact((tx) => {
    if (isRight) {
      tx.database.run("UPDATE accounts SET failures = 0 WHERE id = ?", account.id);
      return;
    }
    const counted = tx.database.one<{ failures: number }>(
      "UPDATE accounts SET failures = failures + 1 WHERE id = ? RETURNING failures",
      account.id,
    );
    if (counted?.failures === failuresOfIncident) {
      reportIncident(tx, account.id, "failed_sign_ins");
    }
  });
  return isRight;
}

/** At most this many rows, as the request's `limit` says. */
export const listLimit = ({ query }: Ask): number =>
  Math.min(Math.max(Math.trunc(Number(query.get("limit"))) || 50, 1), 200);

export const incidentHandlers: Handlers = {
  security: {
    listIncidents: (ask) =>
      ask.look(({ database }) => {
        const rows = database.all<IncidentRow>(
          "SELECT * FROM incidents WHERE account = ? ORDER BY id DESC LIMIT ?",
          ask.me,
          listLimit(ask),
        );
        return {
          data: rows.map(({ id, reason, createdAtMs }) => ({
            id,
            reasons: [reasons[reason][ask.language]],
            created_at: new Date(createdAtMs).toISOString(),
            status: "open",
          })),
        };
      }),
  },
};
