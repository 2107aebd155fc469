/*
 * Draws a quoted message as one wide button: a bar at the edge, a thumbnail if the media part has
 * one to draw, then the author over a line of text. The caller supplies both the preview and the
 * accent colour, and nothing is looked up here. In an own bubble the bar and the name keep the
 * bubble's text colour; elsewhere they take the accent.
 */
import type { CSSProperties, MouseEvent } from "react";
import type { QuotePreview } from "@/text/quote-preview";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { MessageMediaThumb } from "@/ui/peer/MessageMediaThumb";

type Props = {
  data: QuotePreview;
  /** In a bubble of the user's own colour. */
  isOut: boolean;
  /** Of the quoted person's name. */
  accentColor: string;
  /**
   * Without a handler the button still stops the press from reaching the message.
   */
  onClick?: () => void;
};

/** The message that this one answers, in small. */
export function ReplyPreviewBlock({ data, isOut, accentColor, onClick }: Props) {
  const press = (event: MouseEvent) => {
    event.stopPropagation();
    onClick?.();
  };
  return (
    <button
      type="button"
      onClick={press}
      style={{ "--c": accentColor } as CSSProperties}
      className={cn(
        "relative mt-0.5 mb-1 flex w-full items-center gap-2 overflow-hidden rounded-sm bg-foreground/7 py-1 pr-2.5 pl-[0.6875rem] text-left",
        focusRing,
      )}
    >
      <span
        className={cn("absolute inset-y-0 left-0 w-[3px] bg-current", isOut ? "opacity-70" : "ink")}
      />
      <MessageMediaThumb file={data.file} />
      <span className="min-w-0 flex-1">
        <b className={cn("block truncate font-semibold text-xs", !isOut && "ink")}>{data.author}</b>
        <span
          className={cn(
            "block truncate text-[0.8125rem] leading-[1.125rem] opacity-85",
            data.isCode && "font-mono",
          )}
        >
          {data.text}
        </span>
      </span>
    </button>
  );
}
