import { create } from "@bufbuild/protobuf";
import { MessageSchema, type ScheduledMessage } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { PendingMessage } from "@/client/queue/pending-message";
import type { MessageRow } from "@/derived/messages/message-row";
import { pendingOutboxRow } from "@/derived/messages/outbox-row";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { type RecordsById, recordOf } from "@/text/records";

/** What waits for its time in a timeline, the earliest first. */
export const scheduledOf = (
  scheduled: Iterable<ScheduledMessage>,
  timelineId: string,
): readonly ScheduledMessage[] =>
  [...scheduled]
    .filter((one) => uuidToString(one.timelineId) === timelineId)
    .sort((a, b) => Number(a.sendAtMs - b.sendAtMs));

type Facts = {
  readonly selfId: string | null;
  readonly users: RecordsById<User>;
  /** What the service still had at this time, its own time being past, it was refused to send. */
  readonly nowMs: number;
};

/**
 * Rows of what the service will send, then of what is still on its way there. They are numbered from
 * 1: these numbers are no ids of messages, and the scheduled message itself is `pendingRandomId`.
 */
export function scheduledRows(
  scheduled: readonly ScheduledMessage[],
  queued: readonly PendingMessage[],
  { selfId, users, nowMs }: Facts,
): readonly MessageRow[] {
  const waiting = scheduled.map((one, index): MessageRow => {
    const id = uuidToString(one.id) ?? String(index);
    const msgId = BigInt(index + 1);
    return {
      key: `s:${id}`,
      msgId,
      message: create(MessageSchema, {
        timelineId: one.timelineId,
        msgId,
        senderUserId: selfId === null ? undefined : uuidFromString(selfId),
        createdAtMs: one.sendAtMs,
        text: one.text,
        fileIds: one.fileIds,
        groupedId: one.groupedId,
      }),
      isOwn: true,
      senderId: selfId,
      sender: recordOf(users, selfId),
      reactions: [],
      pendingRandomId: id,
      sendState: one.sendAtMs <= nowMs ? "failed" : undefined,
    };
  });
  const leaving = queued.flatMap((pending) => {
    const { scheduleAtMs } = pending;
    if (scheduleAtMs === undefined) return [];
    const row = pendingOutboxRow(pending, selfId, users);
    const message = { ...row.message, createdAtMs: BigInt(scheduleAtMs) };
    return { ...row, key: `sp:${pending.randomId}`, message };
  });
  return [...waiting, ...leaving];
}
