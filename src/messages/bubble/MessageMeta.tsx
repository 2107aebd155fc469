import { Check, CheckCheck, Clock, Eye, Pencil, Pin } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { wordsRowOf } from "@/derived/messages/album";
import type { MessageRow } from "@/derived/messages/message-row";
import { translate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { FailedMark } from "./FailedMark";
import { formatViewCount } from "./view-count";

type Props = Pick<MessageBubbleProps, "row" | "album" | "target" | "scheduledMode" | "onDelete"> & {
  /** The clock time, in the user's language. */
  time: string;
  /** In a channel: how many saw it instead of whether somebody did. */
  isBroadcast: boolean;
  /** On pictures and under big emojis. */
  overlay?: boolean;
};

/** When a message was sent, and what became of it. */
export function MessageMeta({ time, isBroadcast, overlay, ...props }: Props) {
  const { row, album } = props;
  const { viewsCount = 0, isPinned } = row.message;
  const { editedAtMs } = wordsRowOf(row, album).message;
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
      {row.isOwn && !isBroadcast && <DeliveryMark {...props} />}
    </span>
  );
}

/** The worst first. */
const readStatuses = ["failed", "pending", "sent", "read"] as const;

export type ReadStatus = (typeof readStatuses)[number];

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

/** An album is no further than the last of its messages. */
export const worstStatus = (statuses: readonly ReadStatus[]): ReadStatus =>
  readStatuses.find((status) => statuses.includes(status)) ?? "sent";

const statusIcons = { pending: Clock, sent: Check, read: CheckCheck };

type MarkProps = Pick<Props, "row" | "album" | "target" | "scheduledMode" | "onDelete">;

/** What became of an own message. On its own, so that a read receipt draws nothing but marks. */
function DeliveryMark({ row, album, target, scheduledMode, onDelete }: MarkProps) {
  const { stores } = ulmera();
  const isScheduled = scheduledMode !== undefined;
  const status = useDerived(() => {
    const othersRead = stores.othersRead.get(target.timelineId) ?? 0n;
    const statusOf = (part: MessageRow) => readStatusOf(part, isScheduled, othersRead);
    return worstStatus((album ?? [row]).map(statusOf));
  }, [row, album, isScheduled, target.timelineId, stores]);
  switch (status) {
    case "failed":
      return <FailedMark {...{ row, album, scheduledMode, onDelete }} />;
    default: {
      const Icon = statusIcons[status];
      const label = translate(`ulmera.middle.bubble.status.${status}`);
      return <Icon data-status={status} role="img" aria-label={label} />;
    }
  }
}
