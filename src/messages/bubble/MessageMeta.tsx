import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { Check, CheckCheck, Clock, Eye, Pencil, Pin } from "lucide-react";
import { ulmera } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { useDerived } from "@/lib/store/hooks";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { FailedMark } from "./FailedMark";
import { formatViewCount } from "./view-count";

type Props = Pick<MessageBubbleProps, "row" | "target" | "scheduledMode" | "onDelete"> & {
  /** The clock time, in the user's language. */
  time: string;
  /** In a channel: how many saw it instead of whether somebody did. */
  isBroadcast: boolean;
  /** On pictures and under big emojis. */
  overlay?: boolean;
};

/** When a message was sent, and what became of it. */
export function MessageMeta({ row, time, isBroadcast, overlay, ...props }: Props) {
  const { editedAtMs, viewsCount = 0, isPinned }: Message = row.message;
  return (
    // In its own order also beside words that run from right to left.
    <span dir="ltr" className="message-meta" data-overlay={overlay || undefined}>
      {editedAtMs !== undefined && <Pencil aria-hidden="true" />}
      {isBroadcast && viewsCount > 0 && (
        <>
          <Eye aria-hidden="true" />
          {formatViewCount(viewsCount)}
        </>
      )}
      {isPinned && <Pin aria-hidden="true" />}
      <time>{time}</time>
      {row.isOwn && !isBroadcast && <DeliveryMark row={row} {...props} />}
    </span>
  );
}

export type ReadStatus = "pending" | "failed" | "sent" | "read";

/** `othersRead`: how far anybody else has read. */
export function readStatusOf(
  { sendState, msgId }: Pick<MessageRow, "sendState" | "msgId">,
  isScheduled: boolean,
  othersRead: bigint,
): ReadStatus {
  if (sendState === "failed") return "failed";
  if (sendState === "pending" || isScheduled) return "pending";
  return msgId > 0n && msgId <= othersRead ? "read" : "sent";
}

type MarkProps = Pick<Props, "row" | "target" | "scheduledMode" | "onDelete">;

/** What became of an own message. On its own, so that a read receipt draws nothing but marks. */
function DeliveryMark({ row, target, scheduledMode, onDelete }: MarkProps) {
  const { stores } = ulmera();
  const isScheduled = scheduledMode !== undefined;
  const status = useDerived(
    () => readStatusOf(row, isScheduled, stores.othersRead.get(target.timelineId) ?? 0n),
    [row, isScheduled, target.timelineId, stores],
  );
  switch (status) {
    case "failed":
      return <FailedMark row={row} onDelete={onDelete} />;
    case "pending":
      return <Clock data-status={status} aria-hidden="true" />;
    case "read":
      return <CheckCheck data-status={status} aria-hidden="true" className="text-info" />;
    default:
      return <Check data-status={status} aria-hidden="true" />;
  }
}
