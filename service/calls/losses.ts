import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Transaction } from "../core/transaction";

/**
 * What moderators took from people in a call: rights, or, as -1, their place in it. It counts until the
 * call ends, for leaving and coming back gives nobody more than he was left.
 */
export const lossLayout = `
  CREATE TABLE call_losses (call TEXT, user TEXT, lost INTEGER, PRIMARY KEY (call, user, lost))
    WITHOUT ROWID;
`;

const PLACE = -1;

function lose({ database }: Transaction, callId: string, userId: string, lost: number): void {
  const sql = "INSERT OR IGNORE INTO call_losses (call, user, lost) VALUES (?, ?, ?)";
  database.run(sql, callId, userId, lost);
}

export const losePlace = (tx: Transaction, callId: string, userId: string): void =>
  lose(tx, callId, userId, PLACE);

const lossesOf = ({ database }: Transaction, callId: string, userId: string): Set<number> => {
  const sql = "SELECT lost FROM call_losses WHERE call = ? AND user = ?";
  return new Set(database.all<{ lost: number }>(sql, callId, userId).map(({ lost }) => lost));
};

export const hasLostPlace = (tx: Transaction, callId: string, userId: string): boolean =>
  lossesOf(tx, callId, userId).has(PLACE);

/** What is left of the rights that somebody would have. */
export function withoutLost(
  tx: Transaction,
  callId: string,
  userId: string,
  grants: readonly CallGrant[],
): CallGrant[] {
  const lost = lossesOf(tx, callId, userId);
  return grants.filter((grant) => !lost.has(grant));
}

/** Remembers which rights a moderator took, and forgets those that he gave back. */
export function noteRights(
  tx: Transaction,
  callId: string,
  userId: string,
  before: readonly CallGrant[],
  now: readonly CallGrant[],
): void {
  for (const grant of before) if (!now.includes(grant)) lose(tx, callId, userId, grant);
  const sql = "DELETE FROM call_losses WHERE call = ? AND user = ? AND lost = ?";
  for (const grant of now) tx.database.run(sql, callId, userId, grant);
}

export const forgetLosses = ({ database }: Transaction, callId: string): void =>
  void database.run("DELETE FROM call_losses WHERE call = ?", callId);
