/*
 * Shows up to two strips for a chat: its next event, and a running one whose call is still empty.
 * The choice is derived from the agenda, the minute clock and the call participants, and the
 * banner mounts a row only for what was found. The rows read the clock themselves for their
 * labels. A click on the text opens the events tab, while the button of a running event can join
 * the call.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { Calendar, ChevronRight } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { agendaItems } from "@/derived/events/agenda";
import {
  eventStartsLabel,
  formatTimeRange,
  liveForLabel,
  untilLabel,
} from "@/derived/events/event-texts";
import {
  dedupeOccurrences,
  hasPeople,
  isAllDay,
  isOccurrenceLive,
  occurrenceOf,
} from "@/derived/events/occurrences";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { openInfoPanel } from "@/shell/navigation/right-panel";
import { joinCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { HeaderStripRow } from "@/widgets/header-strip/HeaderStripRow";
import { SlidingStrip } from "@/widgets/header-strip/SlidingStrip";
import { LiveDot } from "./LiveDot";
import { ofChat } from "./tab-sections";

/** The next event of the chat, and one that is on while nobody is in its call yet. */
function announced(chatId: string) {
  const now = minuteClock.get();
  const { callParticipants } = ulmera().stores;
  const items = ofChat(agendaItems.get(), chatId);
  // An event that starts exactly now no longer counts as coming.
  const coming = items.filter(({ occursAtMs }) => occursAtMs > now);
  // Occurrences are reduced before counting, so that moreCount is taken from the reduced list and
  // not from the raw agenda items.
  const upcoming = dedupeOccurrences(coming, "earliest");
  // The first match wins. A running event with people in its call is passed over, and a later one
  // may still be found.
  const live = items.find(
    (item) =>
      isOccurrenceLive(item, now, callParticipants) &&
      !hasPeople(callParticipants, uuidToString(item.event?.callId)),
  );
  // With nothing coming, next is undefined and moreCount is -1. That number is not seen, because
  // the upcoming row needs a next event. With three coming, one is shown and moreCount is 2.
  return { next: upcoming[0], moreCount: upcoming.length - 1, live };
}

export function ChatEventBanner({ chat }: { chat: Chat }) {
  const chatId = uuidToString(chat.id) ?? "";
  // A new object is built at each run, so results are compared with isSameRecord; by identity they
  // would always count as changed.
  const { next, moreCount, live } = useDerived(() => announced(chatId), [chatId], isSameRecord);
  const openTab = () => openInfoPanel(chatId, "events");
  return (
    <>
      <SlidingStrip>
        {next && <UpcomingRow item={next} moreCount={moreCount} onOpen={openTab} />}
      </SlidingStrip>
      <SlidingStrip>
        {live && <LiveRow item={live} chatId={chatId} onOpen={openTab} />}
      </SlidingStrip>
    </>
  );
}

/**
 * The parts of rest are joined with a dot between them, so callers pass separate labels and no
 * separators.
 */
type TextProps = { title: string; rest: readonly string[]; onOpen: () => void };

/** A long title is cut, the time never: in a narrow chat it has a line of its own. */
const RowText = ({ title, rest, onOpen }: TextProps) => (
  <button
    type="button"
    onClick={onOpen}
    className={`min-w-0 flex-1 rounded-sm text-left text-muted-foreground text-sm @min-[30rem]:flex ${focusRing}`}
  >
    <b className="block truncate font-semibold text-foreground">{title}</b>
    <span aria-hidden="true" className="@max-[30rem]:hidden whitespace-pre">
      {" · "}
    </span>
    <span className="block truncate tabular-nums @max-[30rem]:text-xs @min-[30rem]:shrink-0">
      {rest.join(" · ")}
    </span>
  </button>
);

type UpcomingProps = { item: AgendaItem; moreCount: number; onOpen: () => void };

function UpcomingRow({ item, moreCount, onOpen }: UpcomingProps) {
  const translate = useTranslate();
  // The chosen event can stay the same from one minute to the next. The row therefore follows the
  // clock itself, or its start label would stand still.
  const now = useValue(minuteClock);
  const { startMs, endMs } = occurrenceOf(item);
  return (
    <HeaderStripRow
      icon={<Calendar aria-hidden="true" className="mx-1 size-4 stroke-2 text-muted-foreground" />}
      content={
        <RowText
          title={item.event?.title ?? ""}
          rest={[eventStartsLabel(item, now), formatTimeRange(startMs, endMs)]}
          onOpen={onOpen}
        />
      }
      controls={
        <>
          {item.goingCount > 0 && (
            <span className="@max-[30rem]:hidden shrink-0 text-muted-foreground text-xs">
              {translate("ulmera.events.goingCount", { count: item.goingCount })}
            </span>
          )}
          {moreCount > 0 && (
            <Button variant="link" onClick={onOpen} className="gap-0.5 whitespace-nowrap text-xs">
              {translate("ulmera.events.moreUpcoming", { count: moreCount })}
              <ChevronRight className="size-3.5" />
            </Button>
          )}
        </>
      }
    />
  );
}

type LiveProps = { item: AgendaItem; chatId: string; onOpen: () => void };

function LiveRow({ item, chatId, onOpen }: LiveProps) {
  const translate = useTranslate();
  const now = useValue(minuteClock);
  // This may be empty, and then an event with a callId gets no button. Without a callId the button
  // is there in either case, since it opens the events tab instead of a call.
  const join = useTaken(joinCall);
  const occurrence = occurrenceOf(item);
  // Without a room there is still what the event says.
  const enter = item.event?.callId ? join && (() => join({ chatId })) : onOpen;
  return (
    <HeaderStripRow
      size="interactive"
      className="bg-success-soft/45 last:rounded-b-[inherit]"
      icon={<LiveDot className="mx-2" />}
      content={
        <RowText
          title={item.event?.title ?? ""}
          rest={
            isAllDay(occurrence)
              ? [formatTimeRange(occurrence.startMs, occurrence.endMs)]
              : [liveForLabel(occurrence, now), untilLabel(occurrence, now)]
          }
          onOpen={onOpen}
        />
      }
      controls={
        enter && (
          <Button variant="success" size="xs" onClick={enter}>
            {translate("ulmera.hub.join")}
          </Button>
        )
      }
    />
  );
}
