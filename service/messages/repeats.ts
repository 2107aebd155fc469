import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { SendTarget } from "@proto/ulmera/v1/rpc/timeline_pb";
import { chatOfTimeline } from "../chats/access";
import { idOf, idText } from "../core/ids";
import { refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";

/**
 * What was sent for a random id is remembered for good: clients repeat a request whose answer got
 * lost, and queued messages come back days later. Null for a new request.
 */
export function madeBefore(
  tx: Transaction,
  senderId: string,
  { randomId, target }: { randomId?: Uuid; target?: SendTarget },
): { messages: Message[]; createdChat?: Chat } | null {
  const row = tx.database.one<{ timeline: string; messages: string }>(
    "SELECT timeline, messages FROM sent WHERE sender = ? AND randomId = ?",
    senderId,
    idText(randomId),
  );
  if (!row) return null;
  const ids: number[] = JSON.parse(row.messages);
  const messages = ids.flatMap((id) => tx.tables.messages.get(row.timeline, id) ?? []);
  // The chat is gone with its messages, or the id belongs to a message that is scheduled.
  if (messages.length === 0) throw refuse("timeline", "messageNotFound");
  // The lost answer may have told of a new chat.
  const isToPerson = target?.to.case === "userId";
  return { messages, createdChat: isToPerson ? chatOfTimeline(tx, row.timeline) : undefined };
}

export function remember(
  tx: Transaction,
  senderId: string,
  randomId: Uuid | undefined,
  timelineId: string,
  messages: readonly Message[],
): void {
  const ids = messages.map(({ msgId }) => Number(msgId));
  put(tx, senderId, idText(randomId), timelineId, ids, null);
}

/** A message that waits keeps its random id busy until it is sent or called off. */
export function rememberScheduled(
  tx: Transaction,
  senderId: string,
  randomId: Uuid | undefined,
  timelineId: string,
  scheduledId: string,
): void {
  put(tx, senderId, idText(randomId), timelineId, [], scheduledId);
}

function put(
  tx: Transaction,
  senderId: string,
  randomId: string,
  timelineId: string,
  messages: readonly number[],
  scheduledId: string | null,
): void {
  // Without one, or with one that is no id, every request is a new one.
  if (!randomId) return;
  tx.database.run(
    "INSERT INTO sent (sender, randomId, timeline, messages, scheduled) VALUES (?, ?, ?, ?, ?)",
    senderId,
    randomId,
    timelineId,
    JSON.stringify(messages),
    scheduledId,
  );
}

/** What became of a random id that a message was scheduled with; undefined for a new one. */
export const scheduledBefore = (tx: Transaction, senderId: string, randomId: Uuid | undefined) =>
  tx.database.one<{ scheduled: string | null }>(
    "SELECT scheduled FROM sent WHERE sender = ? AND randomId = ?",
    senderId,
    idText(randomId),
  );

/** Frees the random id of a scheduled message and answers it. */
export function release(tx: Transaction, scheduledId: string): Uuid | undefined {
  const row = tx.database.one<{ randomId: string }>(
    "SELECT randomId FROM sent WHERE scheduled = ?",
    scheduledId,
  );
  tx.database.run("DELETE FROM sent WHERE scheduled = ?", scheduledId);
  return idOf(row?.randomId ?? "");
}
