/*
 * Builds message rows for tests from an id and a few fields, with defaults for the rest.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type MessageAction, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { MessageRow } from "@/derived/messages/message-row";

type Action = MessageAction["kind"];
type RowFields = Partial<Omit<MessageRow, "message">> & {
  /** Local time of a day in March 2026: "5 23:55". */
  at?: string;
  action?: Action;
  /**
   * Spread last into the message, so it can replace even the id, time and action set from the
   * other fields.
   */
  message?: Omit<MessageInitShape<typeof MessageSchema>, "$typeName">;
};

/** A row as a test needs it. */
export function testRow(id: number, fields: RowFields = {}): MessageRow {
  const { at = "5 12:00", action, message, ...row } = fields;
  // "5 23:55" becomes 5, 23, 55 and second 0; "5 23:55:30" works too.
  const [day = 0, hour = 0, minute = 0, second = 0] = at.split(/[ :]/).map(Number);
  // Months count from 0, so 2 is March. Local time keeps the day the same in every time zone.
  const createdAtMs = BigInt(new Date(2026, 2, day, hour, minute, second).getTime());
  const msgId = BigInt(id);
  return {
    key: `m:${id}`,
    msgId,
    message: create(MessageSchema, {
      msgId,
      createdAtMs,
      action: action && { kind: action },
      ...message,
    }),
    isOwn: false,
    senderId: "kira",
    reactions: [],
    ...row,
  };
}

/** Rows with the ids from `first` to `last`. */
export const testRows = (first: number, last: number, fields?: RowFields): MessageRow[] =>
  Array.from({ length: last - first + 1 }, (_, index) => testRow(first + index, fields));
