import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import type { Transaction } from "../core/transaction";
import { endSession } from "../identity/sessions";
import { putOut, requireCall } from "./roster";
import { forgetSeatsOfUser } from "./seats";

/** People without an account, each with the one session that their link gave them, and its end. */
export const guestLayout = `
  CREATE TABLE guests (user TEXT PRIMARY KEY, session TEXT, invite TEXT, endsAtMs INTEGER)
    WITHOUT ROWID;
  CREATE INDEX guests_of_invite ON guests (invite);
  CREATE INDEX guests_by_end ON guests (endsAtMs);
`;

type Guest = { user: string; session: string };

/** What a guest has written stays, under their name. */
function dismiss(tx: Transaction, user: string): void {
  for (const { callId } of tx.tables.callParticipants.where("user = ?", user)) {
    putOut(tx, requireCall(tx, callId), user);
  }
  forgetSeatsOfUser(tx, user);
  tx.database.run("DELETE FROM guests WHERE user = ?", user);
}

/** A link that is taken back takes its guests along. */
export function dismissGuests(tx: Transaction, inviteId: string): void {
  const guests = tx.database.all<Guest>("SELECT * FROM guests WHERE invite = ?", inviteId);
  for (const { user, session } of guests) {
    dismiss(tx, user);
    endSession(tx, { id: session, account: user });
  }
}

/** Guests whose session has run out. They can come anew. */
export const guestExpiry = (engine: Engine): DueJob => ({
  next: () =>
    engine.database.one<{ atMs: number | null }>("SELECT MIN(endsAtMs) AS atMs FROM guests")
      ?.atMs ?? null,
  run: (now) =>
    engine.transact((tx) => {
      const due = tx.database.all<Guest>("SELECT * FROM guests WHERE endsAtMs <= ?", now);
      for (const { user } of due) dismiss(tx, user);
    }),
});
