import { memo } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { messageTimeLabel } from "@/text/dates";
import { senderDisplayName } from "@/text/names";
import { messagePreview } from "@/text/previews";
import { cn } from "@/ui/cn";

/** One message, with everything that belongs to it. */
export const MessageBubble = memo(function MessageBubble({ row, isWide }: MessageBubbleProps) {
  const { message, isOwn, sender } = row;
  return (
    <article
      data-middle-message-id={String(row.msgId)}
      className={cn("flex pt-0.5", isOwn && !isWide && "justify-end")}
    >
      <div
        data-bubble
        className={cn(
          "max-w-[min(75%,540px)] rounded-bubble px-3 py-1.5",
          isOwn
            ? "bg-bubble-own text-bubble-own-foreground"
            : "bg-bubble-other text-bubble-other-foreground",
        )}
      >
        {!isOwn && <b className="block font-semibold">{senderDisplayName(sender)}</b>}
        <span data-msg-text className="select-text whitespace-pre-wrap wrap-anywhere">
          {messagePreview(message, ulmera().stores.files)}
        </span>
        <time className="float-right mt-1.5 ml-3 text-2xs opacity-70">
          {messageTimeLabel(message)}
        </time>
      </div>
    </article>
  );
});
