import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** Stores a changed person and tells everybody who sees them, in a chat or among contacts. */
export function saveUser(tx: Transaction, user: User): User {
  const userId = idText(user.id);
  tx.tables.users.put(user);
  const peers = tx.database.all<{ user: string }>(
    `SELECT ? AS user
      UNION SELECT user FROM participants
        WHERE chat IN (SELECT chat FROM participants WHERE user = ?)
      UNION SELECT user FROM contacts WHERE contact = ?`,
    userId,
    userId,
    userId,
  );
  for (const peer of peers) tx.toUser(peer.user, { case: "peerUpdated", value: { user } });
  return user;
}

export const requireMe = ({ tables }: Transaction, me: string): User =>
  tables.users.get(me) as User;
