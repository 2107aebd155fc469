/*
 * Records events that an account's owner should know of, mails the owner a link to look at them,
 * and lists them. A report writes a row, opens a security flow tied to it and queues the mail, all
 * within the transaction of the request that caused it. The row keeps only the key of the reason,
 * and the sentence is chosen when somebody reads it.
 */
import { clamp } from "@/lib/clamp";
import type { Transaction } from "../core/transaction";
import { accountOf } from "./accounts";
import type { Ask } from "./ask";
import { type Language, languageOf } from "./errors";
import { returnPage } from "./links";
import { incidentMail } from "./mails";
import type { Handlers } from "./routes";
import { createFlow, linkToFlow, patienceMs } from "./security-flow/flow-store";

/** `session`: the one that it began, when it did. */
export const incidentLayout = `
  CREATE TABLE incidents (
    id TEXT PRIMARY KEY, account TEXT, reason TEXT, session TEXT, userAgent TEXT, ip TEXT,
    status TEXT DEFAULT 'open', createdAtMs INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX incidents_of_account ON incidents (account);
`;

/** Why something is reported, as the person reads it. */
const reasons = {
  unfamiliar_device: { ru: "Вход с незнакомого устройства", en: "Sign-in on an unfamiliar device" },
  failed_sign_ins: {
    ru: "Несколько неверных паролей подряд",
    en: "Several wrong passwords in a row",
  },
  password_changed: { ru: "Пароль изменён", en: "The password was changed" },
} as const satisfies Record<string, Record<Language, string>>;
type Reason = keyof typeof reasons;

export type IncidentRow = {
  id: string;
  reason: Reason;
  /**
   * An empty string when the incident began no session.
   */
  session: string;
  userAgent: string;
  ip: string;
  status: "open" | "resolved";
  createdAtMs: number;
};

/** Keeps what happened for the account's owner and writes to them at once. */
export function reportIncident(
  tx: Transaction,
  ask: Ask,
  accountId: string,
  reason: Reason,
  sessionId = "",
): void {
  // Without such an account nobody could be told, so nothing is written either.
  const account = accountOf(tx, accountId);
  if (!account) return;
  const id = tx.newId();
  // The status is left out and starts as 'open' by the table's default.
  tx.database.run(
    `INSERT INTO incidents (id, account, reason, session, userAgent, ip, createdAtMs)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    id,
    accountId,
    reason,
    sessionId,
    ask.client.userAgent,
    ask.client.ip,
    tx.now,
  );
  // Whoever caused it may speak another language than the owner.
  const language = languageOf(tx.tables.settings.get(accountId)?.locale) ?? ask.language;
  // The page comes from the request that caused the incident, checked against the service's own
  // origin.
  const page = returnPage(ask.body.text("redirect_to"), ask.origin);
  // The flow carries the incident and its session, so following the link leads to this very event.
  // It gets the patience meant for mail, as the owner may read it much later.
  const flow = createFlow(
    tx,
    { scenario: "activity", accountId, language, page, incidentId: id, sessionId },
    patienceMs.mail,
  );
  const link = linkToFlow(tx, flow);
  // Only queued here. It goes out when the surrounding `ask.transact` succeeds, so `tx` has to be
  // the transaction of this same `ask`.
  ask.send(incidentMail(language, account.email, reasons[reason][language], link));
}

/**
 * The account is part of the condition, so an id that belongs to somebody else gives undefined,
 * just like an unknown one.
 */
export const incidentOf = (
  { database }: Pick<Transaction, "database">,
  accountId: string,
  id: string,
): IncidentRow | undefined =>
  database.one<IncidentRow>("SELECT * FROM incidents WHERE id = ? AND account = ?", id, accountId);

/** The owner has looked at it, and done what was needed. */
export function resolveIncident({ database }: Transaction, id: string): void {
  // Goes by the id alone, so the caller has to know already that the incident is the owner's.
  // Doing it twice changes nothing.
  database.run("UPDATE incidents SET status = 'resolved' WHERE id = ?", id);
}

/**
 * Uses the reader's language, which may differ from that of the mail.
 */
export const reasonText = ({ reason }: IncidentRow, language: Language): string =>
  reasons[reason][language];

/** At most this many rows, as the request's `limit` says. */
export const listLimit = ({ query }: Ask): number =>
  clamp(Math.trunc(Number(query.get("limit"))) || 50, 1, 200);

export const incidentHandlers: Handlers = {
  security: {
    listIncidents: (ask) =>
      ask.look(({ database }) => {
        // Relies on later ids sorting higher to put the newest first. A missing, zero or
        // unreadable `limit` gives 50 rows, "500" gives 200 and "-3" gives 1.
        const rows = database.all<IncidentRow>(
          "SELECT * FROM incidents WHERE account = ? ORDER BY id DESC LIMIT ?",
          ask.me,
          listLimit(ask),
        );
        // Clients get a list of reasons, though a row holds just one.
        return {
          data: rows.map((row) => ({
            id: row.id,
            reasons: [reasonText(row, ask.language)],
            created_at: new Date(row.createdAtMs).toISOString(),
            status: row.status,
          })),
        };
      }),
  },
};
