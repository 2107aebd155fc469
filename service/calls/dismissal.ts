import type { Transaction } from "../core/transaction";
import { endSession } from "../identity/sessions";
import { putOut, requireCall } from "./roster";

/** People without an account, each with the one session that their link gave them. */
export const guestLayout = `
  CREATE TABLE guests (user TEXT PRIMARY KEY, session TEXT, invite TEXT) WITHOUT ROWID;
  CREATE INDEX guests_of_invite ON guests (invite);
`;

export type Guest = { user: string; session: string };

/** A link that is taken back takes its guests along. */
export function dismissGuests(tx: Transaction, inviteId: string): void {
  const guests = tx.database.all<Guest>("SELECT * FROM guests WHERE invite = ?", inviteId);
  for (const { user, session } of guests) {
    for (const { callId } of tx.tables.callParticipants.where("user = ?", user)) {
      putOut(tx, requireCall(tx, callId), user);
    }
    endSession(tx, { id: session, account: user });
  }
}
