/*
 * Shows the user's answer to an event as three buttons and sends a press to the service. The
 * pressed state is read from the user's own row in the RSVP store, so a press changes nothing here
 * by itself: `setRsvpWithToast` sends it, and the buttons follow once the row has changed.
 */
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { useId } from "react";
import { ulmera } from "@/client/current-client";
import { rsvpKey } from "@/client/world/world";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { ToggleGroup, ToggleGroupItem } from "@/ui/controls/ToggleGroup";
import { setRsvpWithToast } from "./actions";

const chosen =
  "data-[state=on]:bg-primary data-[state=on]:text-primary-foreground data-[state=on]:hover:bg-primary-hover";
const refused =
  "data-[state=on]:bg-destructive data-[state=on]:text-destructive-foreground data-[state=on]:hover:brightness-108";

/**
 * The buttons appear in this order. Declining has a look of its own, the other two share one.
 */
export const RSVP_OPTIONS = [
  { status: RsvpStatus.GOING, label: "ulmera.events.card.yes", look: chosen },
  { status: RsvpStatus.MAYBE, label: "ulmera.events.card.maybe", look: chosen },
  { status: RsvpStatus.DECLINED, label: "ulmera.events.card.no", look: refused },
] as const;

/** The user's own answer; it changes once the service has taken it. */
export function RsvpToggle({ eventId }: { eventId: string }) {
  const translate = useTranslate();
  const labelId = useId();
  const answer = useRow(ulmera().stores.myRsvps, rsvpKey(eventId));
  // No row and UNSPECIFIED mean the same: the question is shown and no button is on.
  const status = answer?.status ?? RsvpStatus.UNSPECIFIED;
  // The group deals in strings, so the number is restored here. An empty value means that no
  // button is on any more, and takes the answer back. The promise can be dropped because the
  // action reports failures itself.
  const choose = (value: string) =>
    void setRsvpWithToast(eventId, value ? Number(value) : RsvpStatus.UNSPECIFIED);
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-3 gap-y-1">
      <span id={labelId}>
        {translate(status ? "ulmera.events.card.answered" : "ulmera.events.card.question")}
      </span>
      <ToggleGroup
        type="single"
        spacing={0.5}
        value={status ? String(status) : ""}
        onValueChange={choose}
        aria-labelledby={labelId}
        className="flex-nowrap rounded-lg bg-tint-hover p-0.5"
      >
        {RSVP_OPTIONS.map((option) => (
          <ToggleGroupItem
            key={option.status}
            value={String(option.status)}
            size="sm"
            className={cn("text-current/75", option.look)}
          >
            {translate(option.label)}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
    </div>
  );
}
