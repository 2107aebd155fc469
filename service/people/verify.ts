import { requireChat } from "../chats/access";
import type { Transaction } from "../core/transaction";
import { saveUser } from "./peers";

/** Marks a person or a chat as checked. No call does that: it is the operator's word. */
export function verify(tx: Transaction, userOrChatId: string): void {
  const user = tx.tables.users.get(userOrChatId);
  if (user) {
    saveUser(tx, { ...user, verified: true });
    return;
  }
  const chat = { ...requireChat(tx, userOrChatId), verified: true };
  tx.tables.chats.put(chat);
  tx.toChat(userOrChatId, { case: "updated", value: { chat } });
}
