import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type StreamRef, streamKeyString } from "@/wire/ids";
import { type Transaction, userLog } from "../core/transaction";

/** The name of a stream in the log, which tells people's own streams apart. */
export const logOf = (ref: StreamRef, userId: string): string =>
  ref.kind === "user" ? userLog(userId) : streamKeyString(ref);

/** A person's chats; a topic belongs to the members of its forum. */
const mine = `chats.id IN (SELECT chat FROM participants WHERE user = ?)
  OR chats.parent IN (SELECT chat FROM participants WHERE user = ?)`;

export const chatsOfMember = (tx: Transaction, userId: string): Chat[] =>
  tx.tables.chats.where(mine, userId, userId);

/**
 * Those of the streams that come from chats of the person, by their keys. Pages ask for all of their
 * streams at once or for a single one: either costs one question about no more than these.
 */
export function streamsOfMember(
  tx: Transaction,
  userId: string,
  streams: readonly StreamRef[],
): ReadonlySet<string> {
  const rows = tx.database.all<StreamRef>(
    `WITH asked AS (SELECT value ->> 'kind' AS kind, value ->> 'id' AS id FROM json_each(?))
      SELECT asked.kind, asked.id FROM asked
        LEFT JOIN timelines ON asked.kind = 'timeline' AND timelines.id = asked.id
        JOIN chats ON chats.id = IIF(asked.kind = 'chat', asked.id, timelines.chat)
        WHERE EXISTS (SELECT 1 FROM participants WHERE user = ? AND chat IN (chats.id, chats.parent))`,
    JSON.stringify(streams),
    userId,
  );
  return new Set(rows.map(streamKeyString));
}
