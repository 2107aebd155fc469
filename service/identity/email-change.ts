/*
 * Moves an account to a new email address once a code mailed to that address comes back. Starting
 * stores a pending change and hands the client a secret id; verifying needs that id and the code
 * together. The table holds one row for each account, so a newer start replaces the former one,
 * and success deletes it.
 */
import { minuteMs } from "@/lib/durations";
import { hashWith, newCode, newSecret, sameText, secretHash } from "../core/secrets";
import {
  type Account,
  accountByEmail,
  accountOf,
  accountView,
  endFlowsOf,
  isEmail,
  normalEmail,
} from "./accounts";
import type { Ask } from "./ask";
import { countAttempt, forgetAttempts } from "./attempts";
import { IdentityError } from "./errors";
import { codeMail, emailChangedMail } from "./mails";
import type { Handlers } from "./routes";

/** New addresses that still have to be proven, one for each account. `id` and `code` are hashes. */
export const emailChangeLayout = `
  CREATE TABLE email_changes (
    account TEXT PRIMARY KEY, id TEXT, email TEXT, code TEXT, attemptsLeft INTEGER,
    expiresAtMs INTEGER
  ) WITHOUT ROWID;
`;

/**
 * Only the columns that are read here; `RETURNING *` brings the account and the expiry too.
 */
type EmailChange = { id: string; email: string; code: string; attemptsLeft: number };

const lifetimeMs = 30 * minuteMs;

/**
 * The client gets the plain id and the new address gets the plain code, while the database keeps
 * hashes of both.
 */
const startChange = (ask: Ask) =>
  ask.transact((tx) => {
    // Normalized before the checks, so that the address looked up is the very one that is stored.
    const email = normalEmail(ask.body.text("new_email"));
    if (!isEmail(email)) throw new IdentityError("invalid_email");
    if (accountByEmail(tx, email)) throw new IdentityError("email_taken");
    const [id, code] = [newSecret(), newCode()];
    // The account is the primary key, so REPLACE drops a pending change: its id stops working and
    // the new one begins with 5 attempts.
    tx.database.run(
      `INSERT OR REPLACE INTO email_changes (account, id, email, code, attemptsLeft, expiresAtMs)
       VALUES (?, ?, ?, ?, 5, ?)`,
      ask.me,
      secretHash(id),
      email,
      hashWith(id, code),
      tx.now + lifetimeMs,
    );
    ask.send(codeMail(ask.language, { to: email, channel: "email" }, code));
    return { challenge_id: id };
  });

const verifyChange = (ask: Ask) =>
  ask.transact((tx) => {
    // Named after the account and not the challenge, so starting another change doesn't begin a
    // new count.
    const subject = `new address ${ask.me}`;
    countAttempt(tx, subject);
    const id = ask.body.text("challenge_id");
    // Checks and spends an attempt in one statement. The fifth try takes `attemptsLeft` from 1 to
    // 0 and is still compared; the sixth finds no row. A change is already over at the exact
    // millisecond of its expiry.
    const change = tx.database.one<EmailChange>(
      `UPDATE email_changes SET attemptsLeft = attemptsLeft - 1
       WHERE account = ? AND id = ? AND attemptsLeft > 0 AND expiresAtMs > ? RETURNING *`,
      ask.me,
      secretHash(id),
      tx.now,
    );
    // Returned, not thrown: the attempt counts.
    if (!change || !sameText(change.code, hashWith(id, ask.body.text("code").trim()))) {
      return new IdentityError("invalid_code");
    }
    // Somebody may have registered with it meanwhile.
    if (accountByEmail(tx, change.email)) throw new IdentityError("email_taken");
    // Read before the update, because the mail below names the former address as well.
    const former = accountOf(tx, ask.me) as Account;
    tx.database.run("UPDATE accounts SET email = ? WHERE id = ?", change.email, ask.me);
    // A proven change can't be used twice.
    tx.database.run("DELETE FROM email_changes WHERE account = ?", ask.me);
    forgetAttempts(tx, subject);
    endFlowsOf(tx, ask.me);
    ask.send(emailChangedMail(ask.language, former.email, change.email));
    // `former` still holds the old address, so the new one is laid over it for the answer.
    return { user: accountView(tx, { ...former, email: change.email }) };
  });

export const emailChangeHandlers: Handlers = {
  account: { changeEmailStart: startChange, changeEmailVerify: verifyChange },
};
