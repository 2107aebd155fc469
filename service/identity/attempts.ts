import { minuteMs } from "@/lib/durations";
import { secretHash } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import { IdentityError } from "./errors";

/** How often somebody has tried to guess a password or a code. `subject` is a hash of whose. */
export const attemptLayout = `
  CREATE TABLE attempts (subject TEXT PRIMARY KEY, tries INTEGER, untilMs INTEGER) WITHOUT ROWID;
  CREATE INDEX attempts_by_time ON attempts (untilMs);
`;

const mostTries = 10;
const windowMs = 15 * minuteMs;

/**
 * Counts a try and answers how many there were lately; refuses it when those were too many. It's
 * counted before it is judged: who tries a thousand passwords at once gets no further.
 */
export function countAttempt(tx: Transaction, subject: string): number {
  tx.database.run("DELETE FROM attempts WHERE untilMs <= ?", tx.now);
  const counted = tx.database.one<{ tries: number; untilMs: number }>(
    `INSERT INTO attempts (subject, tries, untilMs) VALUES (?, 1, ?)
     ON CONFLICT (subject) DO UPDATE SET tries = tries + 1 RETURNING tries, untilMs`,
    secretHash(subject),
    tx.now + windowMs,
  );
  const { tries = 1, untilMs = 0 } = counted ?? {};
  if (tries > mostTries) {
    const retryAfterSeconds = Math.ceil((untilMs - tx.now) / 1000);
    throw new IdentityError("too_many_attempts", { retryAfterSeconds });
  }
  return tries;
}

/** The right one came. */
export function forgetAttempts(tx: Transaction, subject: string): void {
  tx.database.run("DELETE FROM attempts WHERE subject = ?", secretHash(subject));
}
