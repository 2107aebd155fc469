import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Transaction } from "../core/transaction";

/**
 * Rights in a call that a moderator took from somebody by hand, or gave them. What was taken counts until
 * the call ends, for leaving and coming back gives nobody more than they were left; what was given, until
 * they leave.
 */
export const moderatedLayout = `
  CREATE TABLE moderated_rights (
    call TEXT, user TEXT, "grant" INTEGER, isGiven INTEGER, PRIMARY KEY (call, user, "grant")
  ) WITHOUT ROWID;
`;

const changed = (
  { database }: Transaction,
  callId: string,
  userId: string,
  isGiven: boolean,
): Set<CallGrant> => {
  const sql = `SELECT "grant" FROM moderated_rights WHERE call = ? AND user = ? AND isGiven = ?`;
  const rows = database.all<{ grant: CallGrant }>(sql, callId, userId, Number(isGiven));
  return new Set(rows.map(({ grant }) => grant));
};

/** What is left of the rights that somebody would have. */
export function withoutTaken(
  tx: Transaction,
  callId: string,
  userId: string,
  grants: readonly CallGrant[],
): CallGrant[] {
  const taken = changed(tx, callId, userId, false);
  return grants.filter((grant) => !taken.has(grant));
}

export const wasGiven = (
  tx: Transaction,
  callId: string,
  userId: string,
  grant: CallGrant,
): boolean => changed(tx, callId, userId, true).has(grant);

/** Remembers what a moderator has changed. */
export function noteRights(
  { database }: Transaction,
  callId: string,
  userId: string,
  before: readonly CallGrant[],
  now: readonly CallGrant[],
): void {
  const note = (grant: CallGrant, isGiven: boolean) =>
    database.run(
      `INSERT OR REPLACE INTO moderated_rights (call, user, "grant", isGiven) VALUES (?, ?, ?, ?)`,
      ...[callId, userId, grant, Number(isGiven)],
    );
  for (const grant of before) if (!now.includes(grant)) note(grant, false);
  for (const grant of now) if (!before.includes(grant)) note(grant, true);
}

export const forgetGiven = ({ database }: Transaction, callId: string, userId: string): void =>
  void database.run(
    "DELETE FROM moderated_rights WHERE call = ? AND user = ? AND isGiven = 1",
    callId,
    userId,
  );

export const forgetModerated = ({ database }: Transaction, callId: string): void =>
  void database.run("DELETE FROM moderated_rights WHERE call = ?", callId);
