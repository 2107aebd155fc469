/*
 * Draws the card for a newly created event inside a message. It looks the event up in the store by
 * the id in the action, and derives from it the occurrence and the stage, which decide on the
 * labels and the answers below. When the event isn't in the store, the card falls back to the
 * title and start that the action carries, and offers neither details nor answers.
 */
import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import type { MessageAction_EventCreated } from "@proto/ulmera/v1/domain/timeline_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useEventOccurrenceRange } from "@/derived/events/use-agenda";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { joinCall } from "@/shell/requests/calls";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { EventDetailsGate } from "./EventDetailsGate";
import {
  EventDateLine,
  EventDateTile,
  EventJoinCallButton,
  EventLiveLabel,
  EventRecurrenceLabel,
} from "./EventParts";
import { RsvpSummary } from "./RsvpSummary";
import { RsvpToggle } from "./RsvpToggle";
import { useEventStage } from "./use-event-stage";

/**
 * Fades the surrounding text colour by --meta-opacity instead of naming a colour, so it suits
 * whatever the card stands on.
 */
const quiet = "text-[color-mix(in_srgb,currentColor_calc(var(--meta-opacity)*100%),transparent)]";

/** The message that says that there is a new event. Of a deleted one the title and the start stay. */
export function EventCreatedCard({ action }: { action: MessageAction_EventCreated }) {
  const eventId = uuidToString(action.eventId) ?? "";
  const event = useRow(ulmera().stores.events, eventId);
  const occurrence = useEventOccurrenceRange(event);
  const stage = useEventStage(event, occurrence);
  const [isOpen, setOpen] = useState(false);
  // The occurrence comes first, so a changed start shows up here. The action's start is a bigint
  // and has to become a number to serve in its place.
  const startMs = occurrence?.startMs ?? Number(action.startsAtMs);
  // The details stand outside the button and stay mounted while closed; isOpen alone opens them.
  return (
    <div className="w-72 max-w-full text-sm">
      <button
        type="button"
        disabled={!event}
        onClick={() => setOpen(true)}
        className={cn("flex w-full items-start gap-3 rounded-xl py-1 text-left", focusRing)}
      >
        <EventDateTile atMs={startMs} />
        <span className="min-w-0 flex-1 pt-1">
          <span className="wrap-anywhere line-clamp-3 font-semibold">
            {event?.title ?? action.title}
          </span>
          <span className={cn("block text-xs", quiet)}>
            <EventDateLine startMs={startMs} endMs={occurrence?.endMs} />
          </span>
          {event && occurrence && (
            <span className="mt-0.5 flex flex-wrap gap-x-3 text-xs">
              <span className={cn("empty:hidden", !stage.isLive && quiet)}>
                <EventLiveLabel {...occurrence} {...stage} />
              </span>
              {event.rrule && (
                <span className={quiet}>
                  <EventRecurrenceLabel rrule={event.rrule} />
                </span>
              )}
            </span>
          )}
        </span>
      </button>
      {event && <Answers event={event} eventId={eventId} {...stage} />}
      <EventDetailsGate eventId={eventId} open={isOpen} onOpenChange={setOpen} />
    </div>
  );
}

/**
 * The two flags are spread in from the stage worked out by the card, so the labels and the answers
 * agree on whether the event is running or over.
 */
type AnswersProps = { event: ChatEvent; eventId: string; isLive: boolean; isPast: boolean };

function Answers({ event, eventId, isLive, isPast }: AnswersProps) {
  const translate = useTranslate();
  const chatId = uuidToString(event.chatId);
  // Joining needs all three: the call request is taken, the event is running, and it has a callId.
  const canJoin = useValue(joinCall.isTaken) && isLive && event.callId !== undefined;
  // The order matters: a past event gets only a note, a running one with a call gets the join
  // button, and the rest get the toggle. A running event without a call can thus still be
  // answered.
  return (
    <div className="flex flex-col gap-1.5 pt-1 pb-0.5">
      <RsvpSummary eventId={eventId} isPast={isPast} className={cn("text-xs", quiet)} />
      {isPast ? (
        <p className={cn("py-1 text-[0.8125rem]", quiet)}>{translate("ulmera.events.card.past")}</p>
      ) : canJoin && chatId ? (
        <EventJoinCallButton chatId={chatId} />
      ) : (
        <RsvpToggle eventId={eventId} />
      )}
    </div>
  );
}
