/*
 * Lists the events of one chat as upcoming and past, with a search by title and a button that
 * fetches older ones. Items come from the shared agenda and from the pages loaded here; they are
 * narrowed to the chat, split into sections, filtered by the search and drawn as rows. Pressing a
 * row jumps to the message that announced the event or, without one, opens its details. Answers
 * given here cover those of the agenda until it has a new generation.
 */
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { type ReactNode, useState } from "react";
import { ulmera } from "@/client/current-client";
import {
  agendaGeneration,
  agendaItems,
  agendaLoaded,
  fetchAgendaRange,
} from "@/derived/events/agenda";
import { formatDayAndTime } from "@/derived/events/event-texts";
import { isOccurrenceLive, type Occurrence, occurrenceOf } from "@/derived/events/occurrences";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import type { InfoTabProps } from "@/shell/info-tabs";
import { jumpInChat } from "@/shell/navigation/jump-in-chat";
import { pageLog } from "@/telemetry/page-log";
import { holdsSought } from "@/text/holds-sought";
import { Button } from "@/ui/controls/Button";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { SectionSearch } from "@/widgets/SectionSearch";
import { setRsvpWithToast } from "./actions";
import { EventDetailsGate } from "./EventDetailsGate";
import { EventRow } from "./EventRow";
import { EVENTS_WINDOW_MS, eventSections, ofChat, withEarlier } from "./tab-sections";

/**
 * Kept apart from the open flag, so the details still have their content while they close.
 */
type Target = { eventId: string; isPast: boolean; occurrence: Occurrence };

/** What happens in a chat, and what has happened. */
export const EventsTab = (props: InfoTabProps) => <EventsOfChat key={props.chatId} {...props} />;

/**
 * The key on the chat makes this component start over for another chat: search, earlier pages,
 * answers and target don't carry over.
 */
function EventsOfChat({ chatId, timelineId, onBeforeJump }: InfoTabProps) {
  const translate = useTranslate();
  const { callParticipants } = ulmera().stores;
  const [search, setSearch] = useState("");
  const earlier = useEarlier(chatId);
  const answers = useAnswers();
  const [target, setTarget] = useState<Target | null>(null);
  const [isOpen, setOpen] = useState(false);
  // Changes with the minute clock, so an event becomes live or moves to the past without any new
  // data.
  const now = useValue(minuteClock);
  const isLoaded = useValue(agendaLoaded);
  const { upcoming, past, live } = useDerived(() => {
    const items = ofChat(agendaItems.get(), chatId);
    const sections = eventSections(items, earlier.items, now, callParticipants);
    // The set holds the item objects themselves, and row() asks for them by identity. That works
    // because the rows are drawn from the same sections.
    const running = sections.upcoming.filter((item) =>
      isOccurrenceLive(item, now, callParticipants),
    );
    return { ...sections, live: new Set(running) };
  }, [chatId, earlier.items, now, callParticipants]);

  const query = search.trim();
  const isFound = ({ event }: AgendaItem) => holdsSought(event?.title ?? "", query);

  // An announced event is shown in its timeline, and onBeforeJump has to run before the jump. Only
  // events without an announcement reach the details dialog.
  const open = ({ event, ...item }: AgendaItem, isPast: boolean) => {
    if (event?.announceMsgId) {
      onBeforeJump?.();
      jumpInChat(timelineId, event.announceMsgId);
      return;
    }
    setTarget({ eventId: uuidToString(event?.id) ?? "", isPast, occurrence: occurrenceOf(item) });
    setOpen(true);
  };
  // The row's key joins id and start, because a repeating event has several occurrences with the
  // same id. A count of 0 adds nothing to the line, while 3 adds a dot and the translated count.
  // Past rows get no toggle, so they can't be answered.
  const row = (item: AgendaItem, isPast: boolean) => {
    const eventId = uuidToString(item.event?.id) ?? "";
    const occurrence = occurrenceOf(item);
    const when = formatDayAndTime(occurrence);
    const key = isPast ? "ulmera.events.wentCount" : "ulmera.events.goingCount";
    const count = item.goingCount > 0 ? ` · ${translate(key, { count: item.goingCount })}` : "";
    const isGoing = answers.of(eventId, item.myRsvp) === RsvpStatus.GOING;
    return (
      <EventRow
        key={`${eventId} ${occurrence.startMs}`}
        live={live.has(item)}
        recurring={Boolean(item.event?.rrule)}
        title={item.event?.title ?? ""}
        line={when + count}
        isPast={isPast}
        onOpen={() => open(item, isPast)}
        isGoing={isGoing}
        onToggleGoing={isPast ? undefined : () => void answers.toggle(eventId, isGoing)}
      />
    );
  };
  // While something is searched, both sections say that nothing matches instead of claiming that
  // there are no events.
  const none = (key: "emptyUpcoming" | "emptyPast") =>
    translate(`ulmera.events.tab.${query ? "noMatches" : key}`);
  // The button for earlier events stands outside the loading check, so it is there before the
  // agenda has arrived. The details are mounted with the first target and stay from then on.
  return (
    <div className="flex flex-col px-4">
      <SectionSearch
        value={search}
        onChange={setSearch}
        placeholder={translate("ulmera.right.info.searchIn.events")}
      />
      {isLoaded ? (
        <>
          <Section title={translate("ulmera.events.tab.upcoming")} empty={none("emptyUpcoming")}>
            {upcoming.filter(isFound).map((item) => row(item, false))}
          </Section>
          <Section title={translate("ulmera.events.tab.past")} empty={none("emptyPast")}>
            {past.filter(isFound).map((item) => row(item, true))}
          </Section>
        </>
      ) : (
        <LoadingRows />
      )}
      <Button
        variant="ghost"
        size="sm"
        loading={earlier.isLoading}
        onClick={() => void earlier.load()}
        className="mx-auto mt-2 text-primary-text"
      >
        {translate("ulmera.events.tab.earlier")}
      </Button>
      {target && (
        <EventDetailsGate
          eventId={target.eventId}
          occurrence={target.occurrence}
          hideRsvp={target.isPast}
          open={isOpen}
          onOpenChange={setOpen}
        />
      )}
    </div>
  );
}

/**
 * Children must be an array: its length decides between the list and the text for an empty
 * section.
 */
type SectionProps = { title: string; empty: string; children: ReactNode[] };

const Section = ({ title, empty, children }: SectionProps) => (
  <section className="mt-3.5">
    <h3 className="mx-2 mb-1 font-bold text-muted-foreground text-xs uppercase tracking-wider">
      {title}
    </h3>
    {children.length > 0 ? (
      <ul>{children}</ul>
    ) : (
      <p className="px-2 py-2 text-muted-foreground text-sm">{empty}</p>
    )}
  </section>
);

/** Past occurrences that the agenda doesn't reach, one window further back with each load. */
function useEarlier(chatId: string) {
  // Counting starts at 1, as the first window back is left to the agenda. With a window W, the
  // first load asks for now - 2W to now - W, the second for now - 3W to now - 2W.
  const [{ items, windows }, setPages] = useState({ items: [] as AgendaItem[], windows: 1 });
  const [isLoading, setLoading] = useState(false);
  const load = async () => {
    const now = minuteClock.get();
    const edge = now - windows * EVENTS_WINDOW_MS;
    setLoading(true);
    try {
      const found = ofChat(await fetchAgendaRange(edge - EVENTS_WINDOW_MS, edge), chatId);
      // Items and count change together and only on success: after an error the next press asks
      // for the same window again. A window without events still counts, so the next press reaches
      // further back.
      setPages({ items: withEarlier(items, found, now), windows: windows + 1 });
    } catch (error) {
      pageLog("web", "error", "[events] earlier failed", { err: String(error) });
    } finally {
      setLoading(false);
    }
  };
  return { items, isLoading, load };
}

/** What was answered here, until the agenda says it too. */
function useAnswers() {
  const generation = useValue(agendaGeneration);
  const [given, setGiven] = useState({ generation, byEvent: new Map<string, RsvpStatus>() });
  // Answers belong to the generation in which they were given. Once the agenda has a newer one
  // they are ignored, and what it says counts again.
  const byEvent = given.generation === generation ? given.byEvent : new Map<string, RsvpStatus>();
  return {
    // A withdrawn answer is stored as UNSPECIFIED, which is zero; || would skip it and show the
    // old answer again, ?? doesn't.
    of: (eventId: string, known: RsvpStatus) => byEvent.get(eventId) ?? known,
    toggle: async (eventId: string, isGoing: boolean) => {
      const status = isGoing ? RsvpStatus.UNSPECIFIED : RsvpStatus.GOING;
      // An answer that didn't go through isn't stored, so the button keeps its state. Otherwise a
      // copy of the map is stored with the generation of the press; if the agenda was renewed
      // during the wait, the answer is already outdated and gets ignored.
      if (!(await setRsvpWithToast(eventId, status))) return;
      setGiven({ generation, byEvent: new Map(byEvent).set(eventId, status) });
    },
  };
}
