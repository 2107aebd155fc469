import type { Transaction } from "../core/transaction";
import { leaveForGood } from "../people/gone";
import { endToken } from "./tokens";

/** Deletes a bot: it leaves its chats, and only a nameless record stays under what it has written. */
export function removeBot(tx: Transaction, botId: string): void {
  const user = tx.tables.users.get(botId);
  if (!user) return;
  endToken(tx, botId);
  leaveForGood(tx, user);
  tx.tables.bots.delete(botId);
  tx.database.run("DELETE FROM bot_cursors WHERE bot = ?", botId);
}
