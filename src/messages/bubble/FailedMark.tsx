/*
 * Draws a warning icon that opens a small popover with the reason for the refusal and two choices.
 * The failed parts of the album are picked out on each render: the first supplies the reason, and
 * sending again goes through all of them. Both choices pass through one wrapper that closes the
 * popover before acting. Presses on the icon and in the popover stop here, so the handlers of the
 * message around them don't run.
 */
import { CircleAlert, RefreshCw, Trash2 } from "lucide-react";
import { type ComponentProps, useState } from "react";
import { ulmera } from "@/client/current-client";
import { failedReasonOf } from "@/client/errors/failed-reason";
import { useTranslate } from "@/i18n/i18n";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";

type Props = Pick<MessageBubbleProps, "row" | "album" | "scheduledMode" | "onDelete">;

/** A message, or some of an album, was refused: says why, and offers to send it again or to give it up. */
export function FailedMark({ row, album = [row], scheduledMode, onDelete }: Props) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  // Without an album the row stands as an album of one, so one filter serves both cases. Of five
  // pictures with two refused, just those two are kept.
  const refused = album.filter(({ sendState }) => sendState === "failed");
  // One reason is shown even if several parts failed, that of the first.
  const reason = failedReasonOf(refused[0]?.sendError);
  const sendAgain = () => {
    // A scheduled message goes through its own handler with the row alone, and the loop below
    // isn't reached.
    if (scheduledMode) return scheduledMode.onSendNow(row);
    for (const { pendingRandomId } of refused) {
      if (pendingRandomId) ulmera().stores.retryPending(pendingRandomId);
    }
  };
  // Gives back a handler instead of acting at once, so it can be called while drawing.
  const choose = (act: () => void) => () => {
    setOpen(false);
    act();
  };
  return (
    <ResponsivePopover open={isOpen} onOpenChange={setOpen}>
      <ResponsivePopoverTrigger
        aria-label={translate("ulmera.middle.bubble.failed")}
        // The message around it has presses of its own.
        onClick={(event) => event.stopPropagation()}
        onDoubleClick={(event) => event.stopPropagation()}
        className={cn(
          "pointer-events-auto relative rounded-full text-destructive-text after:absolute after:-inset-2",
          focusRing,
        )}
      >
        <CircleAlert aria-hidden="true" />
      </ResponsivePopoverTrigger>
      <ResponsivePopoverContent
        side="top"
        align="end"
        label={translate("ulmera.middle.bubble.failed")}
        onClick={(event) => event.stopPropagation()}
        className="w-56 p-1.5"
      >
        {reason && (
          <p className="px-2.5 pt-1.5 pb-2 text-[0.8125rem] leading-[1.125rem]">
            {translate(reason.key, reason.values)}
          </p>
        )}
        <Choice onClick={choose(sendAgain)}>
          <RefreshCw />
          {translate("ulmera.middle.bubble.failedResend")}
        </Choice>
        <Choice onClick={choose(() => onDelete(row))} className="text-destructive-text">
          <Trash2 />
          {translate("ulmera.middle.bubble.context.delete")}
        </Choice>
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}

const Choice = ({ className, ...props }: ComponentProps<typeof Button>) => (
  <Button
    variant="ghost"
    className={cn("h-10 w-full justify-start gap-3 px-2.5 font-normal", className)}
    {...props}
  />
);
