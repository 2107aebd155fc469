/*
 * Lists the events of a chat that are running or still ahead, and renders nothing if there are
 * none. eventsToCome picks them from the event store, gives each its occurrence and live state,
 * and sorts them. Each row then reads the user's own answer from the stores, and on a press jumps
 * to the announcement or opens the details.
 */
import { type ChatEvent, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { rsvpKey } from "@/client/world/world";
import { agendaLoaded } from "@/derived/events/agenda";
import { formatDayAndTime } from "@/derived/events/event-texts";
import { liveEventByChatStore } from "@/derived/events/live-events";
import type { Occurrence } from "@/derived/events/occurrences";
import { shownOccurrence } from "@/derived/events/use-agenda";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { jumpInChat } from "@/shell/navigation/jump-in-chat";
import { setRsvpWithToast } from "./actions";
import { EventDetailsGate } from "./EventDetailsGate";
import { EventRow } from "./EventRow";

type ShownEvent = Occurrence & { event: ChatEvent; eventId: string; isLive: boolean };

/** The events of a chat that are on or to come; those that are on stand first. */
function eventsToCome(chatId: string): ShownEvent[] {
  const now = minuteClock.get();
  // The store can name an event as live outside its planned hours; it is then shown as live even
  // before its start or after its end.
  const liveId = liveEventByChatStore.get().get(chatId)?.eventId;
  // Returning an empty array drops an event, so filtering and converting happen in one pass.
  const shown = [...ulmera().stores.events.entries()].flatMap(([eventId, event]) => {
    if (uuidToString(event.chatId) !== chatId) return [];
    const occurrence = shownOccurrence(event);
    const { startMs, endMs } = occurrence;
    // The start counts and the end doesn't: an event from 10:00 to 11:00 is on at 10:00 and no
    // longer at 11:00.
    const isLive = eventId === liveId || (startMs <= now && now < endMs);
    // Of a series that has begun only the agenda knows whether it goes on.
    const isToCome = endMs > now || (event.rrule && !agendaLoaded.get());
    if (!isLive && !isToCome) return [];
    return [{ ...occurrence, event, eventId, isLive }];
  });
  // Live events come first because true counts as 1; between equals the difference is 0 and the
  // earlier start decides. Sorting in place is fine, as the array was made here.
  return shown.sort((a, b) => Number(b.isLive) - Number(a.isLive) || a.startMs - b.startMs);
}

export function InfoEventsSection({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  // Stores and clock are read inside the function, so only the chat has to be named as a
  // dependency.
  const shown = useDerived(() => eventsToCome(chatId), [chatId]);
  if (shown.length === 0) return null;
  return (
    <section className="mt-4 px-4">
      <h3 className="mx-2 mb-1 font-bold text-muted-foreground text-xs uppercase tracking-wider">
        {translate("ulmera.events.section.title")}
      </h3>
      <ul>
        {shown.map((one) => (
          <Row key={one.eventId} chatId={chatId} {...one} />
        ))}
      </ul>
    </section>
  );
}

/**
 * A component of its own, because each event needs its own hooks for the answer and the open
 * dialog, and hooks can't be called in a loop.
 */
function Row({ chatId, event, eventId, isLive, startMs, endMs }: ShownEvent & { chatId: string }) {
  const translate = useTranslate();
  const { chats, myRsvps } = ulmera().stores;
  const timelineId = uuidToString(useRow(chats, chatId)?.timelineId);
  const isGoing = useRow(myRsvps, rsvpKey(eventId))?.status === RsvpStatus.GOING;
  const [isOpen, setOpen] = useState(false);
  const open = () => {
    // The jump needs both the message and the timeline; while the chat's row isn't there, the
    // details open instead.
    if (event.announceMsgId && timelineId) jumpInChat(timelineId, event.announceMsgId);
    else setOpen(true);
  };
  const toggle = () =>
    void setRsvpWithToast(eventId, isGoing ? RsvpStatus.UNSPECIFIED : RsvpStatus.GOING);
  const when = formatDayAndTime({ startMs, endMs });
  return (
    <>
      <EventRow
        live={isLive}
        recurring={Boolean(event.rrule)}
        title={event.title}
        line={event.rrule ? `${when} · ${translate("ulmera.events.section.recurring")}` : when}
        onOpen={open}
        isGoing={isGoing}
        onToggleGoing={toggle}
      />
      <EventDetailsGate eventId={eventId} open={isOpen} onOpenChange={setOpen} />
    </>
  );
}
