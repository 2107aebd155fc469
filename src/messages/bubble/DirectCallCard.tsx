/*
 * Draws the card of an ended call between two people: an icon, the outcome with its duration, and
 * a button to call again. `dmCallOutcome` works out the outcome from the call and from which side
 * it is seen. The button sends a `startCall` request for the chat.
 */
import type { MessageAction_DmCallEnded } from "@proto/ulmera/v1/domain/timeline_pb";
import { Phone, PhoneIncoming, PhoneMissed, PhoneOutgoing } from "lucide-react";
import type { MouseEvent } from "react";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { startCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { dmCallOutcome } from "@/text/service-texts";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";

type Props = { call: MessageAction_DmCallEnded; isOut: boolean; chatId: string };

/** A call between two people: how it ended, and the way to call again. */
export function DirectCallCard({ call, isOut, chatId }: Props) {
  const translate = useTranslate();
  // Compared by content, so an equal outcome in a new object doesn't count as a change.
  const { label, isMissed, duration } = useDerived(
    () => dmCallOutcome(call, isOut),
    [call, isOut],
    isSameRecord,
  );
  // Empty while nothing takes the request; the button is then left out, as it is for a call
  // without an id.
  const callBack = useTaken(startCall);
  // A missed call comes first: the direction picks the icon only for the others.
  const Icon = isMissed ? PhoneMissed : isOut ? PhoneOutgoing : PhoneIncoming;
  const press = (event: MouseEvent) => {
    event.stopPropagation();
    callBack?.({ chatId });
  };
  // Without a duration, `filter(Boolean)` drops the empty part, so no lone " · " trails the line
  // under the label.
  return (
    <div className="flex min-w-60 items-center gap-3 py-1">
      <span
        className={cn(
          "grid size-12 shrink-0 place-items-center rounded-full [&_svg]:size-5",
          isMissed && "bg-destructive-soft text-destructive-text",
          !isMissed &&
            (isOut ? "bg-foreground/12" : "bg-primary-soft text-primary-soft-foreground"),
        )}
      >
        <Icon aria-hidden="true" />
      </span>
      <div className="min-w-0 flex-1">
        <b className={cn("block truncate font-semibold", isMissed && "text-destructive-text")}>
          {label}
        </b>
        <span className="block truncate text-xs opacity-(--meta-opacity)">
          {[translate("ulmera.middle.call.voice"), duration].filter(Boolean).join(" · ")}
        </span>
      </div>
      {callBack && call.callId && (
        <IconButton
          shape="full"
          icon={<Phone />}
          title={translate("ulmera.middle.call.callBack")}
          onClick={press}
          className={cn("bg-foreground/6", !isOut && "text-primary-text")}
        />
      )}
    </div>
  );
}
