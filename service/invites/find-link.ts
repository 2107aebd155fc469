import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";

/** The link that somebody shows, as long as it's good. */
export function requireLink(tx: Transaction, secret: string): Invite {
  const invite = secret ? tx.tables.invites.first("secret = ?", secret) : undefined;
  if (!invite) throw refuse("invite", "invalid");
  if (invite.expiresAtMs > 0 && invite.expiresAtMs <= tx.now) throw refuse("invite", "expired");
  return invite;
}
