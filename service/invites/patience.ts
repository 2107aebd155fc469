import { hourMs } from "@/lib/durations";
import { tooOften } from "../core/refusals";
import type { Transaction } from "../core/transaction";

/** Whom somebody has asked to come, or to be let in by, and not been answered well. */
export const invitationLayout = `
  CREATE TABLE sent_invitations (sender TEXT, receiver TEXT, atMs INTEGER);
  CREATE INDEX sent_invitations_by_pair ON sent_invitations (sender, receiver, atMs);
  CREATE INDEX sent_invitations_by_time ON sent_invitations (atMs);
`;

/**
 * Counts an invitation or a request, each of which rings. Those that were taken back count too.
 * `receiverId`: a person, or the chat whose managers are asked.
 */
export function countInvitation(tx: Transaction, senderId: string, receiverId: string): void {
  tx.database.run("DELETE FROM sent_invitations WHERE atMs <= ?", tx.now - hourMs);
  const earlier = tx.database.all<{ atMs: number }>(
    "SELECT atMs FROM sent_invitations WHERE sender = ? AND receiver = ? ORDER BY atMs",
    senderId,
    receiverId,
  );
  const oldest = earlier[earlier.length - tx.limits.invitationsPerHour];
  if (oldest) throw tooOften(Math.ceil((oldest.atMs + hourMs - tx.now) / 1000));
  const sql = "INSERT INTO sent_invitations (sender, receiver, atMs) VALUES (?, ?, ?)";
  tx.database.run(sql, senderId, receiverId, tx.now);
}

/** Who comes didn't mind to be asked. */
export function forgetInvitations(tx: Transaction, senderId: string, receiverId: string): void {
  const sql = "DELETE FROM sent_invitations WHERE sender = ? AND receiver = ?";
  tx.database.run(sql, senderId, receiverId);
}
