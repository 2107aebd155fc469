/*
 * Removes accounts whose deletion time has come, together with their sessions, bots and other
 * rows. The job reports the earliest deletion time; a run collects the ids that are due and
 * removes each account in a transact call of its own.
 */
import { removeBot } from "../bots/removal";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { leaveForGood } from "../people/gone";
import { removeFlowsOf } from "./security-flow/flow-store";
import { endSessions } from "./sessions";

/** A person's bots have nobody left who cares for them, and go first. */
function removeAccount(tx: Transaction, id: string): void {
  const { tables, database } = tx;
  endSessions(tx, id);
  for (const bot of tables.bots.where("owner = ?", id)) removeBot(tx, idText(bot.user?.id));
  const user = tables.users.get(id);
  if (user) leaveForGood(tx, user);
  // Each statement takes the account id as its one parameter. A new table with rows per account
  // needs a line here, or its rows outlive the account.
  for (const sql of [
    "DELETE FROM accounts WHERE id = ?",
    "DELETE FROM devices WHERE account = ?",
    "DELETE FROM incidents WHERE account = ?",
    "DELETE FROM friend_invites WHERE account = ?",
    "DELETE FROM email_changes WHERE account = ?",
    "DELETE FROM factors WHERE account = ?",
  ]) {
    database.run(sql, id);
  }
  removeFlowsOf(tx, id);
}

/** Accounts whose owners wanted them gone and didn't change their minds. */
export const accountRemovals = (engine: Engine): DueJob => ({
  // MIN skips accounts without a deletion time and gives null if none has one, which means that
  // nothing is due.
  next: () =>
    engine.database.one<{ atMs: number | null }>("SELECT MIN(deleteAtMs) AS atMs FROM accounts")
      ?.atMs ?? null,
  run: (now) => {
    const due = engine.database.all<{ id: string }>(
      "SELECT id FROM accounts WHERE deleteAtMs <= ?",
      now,
    );
    for (const { id } of due) engine.transact((tx) => removeAccount(tx, id));
  },
});
