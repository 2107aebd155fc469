import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";

/** The newest message that isn't deleted. */
export const lastMessageOf = ({ tables }: Transaction, timelineId: string): Message | undefined =>
  tables.messages.first("timeline = ? AND deleted = 0 ORDER BY id DESC", timelineId);

export function requireMessage(tx: Transaction, timelineId: string, msgId: bigint): Message {
  // Ids beyond what the database holds are ids of no message.
  const message = tx.tables.messages.get(timelineId, Number(msgId));
  if (!message) throw refuse("timeline", "messageNotFound");
  if (message.isDeleted) throw refuse("timeline", "messageDeleted");
  return message;
}
