import type { Transaction } from "../core/transaction";
import type { Reader } from "../identity/accounts";

/**
 * Somebody is in a call once: on the device that joined last. Each join gives a seat of its own; the page
 * of an older one has nothing more to say there. Seats outlive the call, so that a page whose line comes
 * back long after hears that its person went on elsewhere.
 * `session`: of the device. `seenAtMs`: when its page joined, or was last in the room.
 */
export const seatLayout = `
  CREATE TABLE call_seats (
    call TEXT, user TEXT, id TEXT, session TEXT, joinedAtMs INTEGER, seenAtMs INTEGER,
    PRIMARY KEY (call, user)
  ) WITHOUT ROWID;
  CREATE INDEX call_seats_of_user ON call_seats (user);
`;

/** What the page of a seat shows in the room. */
export type SeatInRoom = { id: string; session: string };
type Seat = SeatInRoom & { joinedAtMs: number; seenAtMs: number };

export const seatOf = ({ database }: Reader, callId: string, userId: string): Seat | undefined =>
  database.one<Seat>("SELECT * FROM call_seats WHERE call = ? AND user = ?", callId, userId);

export function takeSeat(tx: Transaction, callId: string, userId: string, session: string): void {
  tx.database.run(
    `INSERT OR REPLACE INTO call_seats (call, user, id, session, joinedAtMs, seenAtMs)
      VALUES (?, ?, ?, ?, ?, ?)`,
    ...[callId, userId, tx.newId(), session, tx.now, tx.now],
  );
}

/** Lets somebody go on where they are in the room: the seat that they took since was given up. */
export function giveBackSeat(
  { database }: Transaction,
  callId: string,
  userId: string,
  { id, session }: SeatInRoom,
): void {
  const sql = "UPDATE call_seats SET id = ?, session = ? WHERE call = ? AND user = ?";
  database.run(sql, id, session, callId, userId);
}

/** Somebody's page was in the room until now, or is about to enter it. */
export function noteSeen({ database }: Reader, callId: string, userId: string, now: number): void {
  const sql = "UPDATE call_seats SET seenAtMs = ? WHERE call = ? AND user = ?";
  database.run(sql, now, callId, userId);
}

/** Whoever came into a call since a time, and may have left it again. */
export const seatedSince = ({ database }: Reader, callId: string, sinceMs: number): string[] =>
  database
    .all<{ user: string }>(
      "SELECT user FROM call_seats WHERE call = ? AND joinedAtMs >= ?",
      callId,
      sinceMs,
    )
    .map(({ user }) => user);

export const forgetSeatsOfCall = ({ database }: Transaction, callId: string): void =>
  void database.run("DELETE FROM call_seats WHERE call = ?", callId);

export const forgetSeatsOfUser = ({ database }: Transaction, userId: string): void =>
  void database.run("DELETE FROM call_seats WHERE user = ?", userId);
