/*
 * Greets the user and lists what is waiting as a row of chips. Each signal that isn't empty adds
 * one chip, and a click flashes the matching card or opens the event. With no chips a line says
 * that all is clear, but only once the agenda and the notifications have loaded.
 */
import { Bell, Calendar, Check, Mail, MessageCircle, PhoneCall } from "lucide-react";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { agendaLoaded } from "@/derived/events/agenda";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { openEventDetails } from "../../events/entry";
import { useGreeting } from "../greeting";
import { useIsNews } from "../use-is-news";
import { flashHomeBlock } from "./flash-block";
import type { HubSignals } from "./signals";

type SummaryChip = {
  key: string;
  icon: ReactNode;
  label: string;
  onClick: () => void;
  /**
   * A quiet chip is drawn in muted colours instead of the accent; unread chats use it.
   */
  isQuiet?: boolean;
};

/** The greeting, and in one line what waits for the user. */
export function ActivitySummary({ signals }: { signals: HubSignals }) {
  const translate = useTranslate();
  const greeting = useGreeting();
  const { awaiting, live, missed, unreadChats, meeting } = signals;
  // No chips can also mean that nothing has loaded yet. Until both lists are known the all-clear
  // line is invisible but keeps its space, so it neither promises too much nor makes the page
  // jump.
  const isAgendaKnown = useValue(agendaLoaded);
  const areNotificationsKnown = useValue(ulmera().stores.loadedLists).notifications;
  // While `current` is set, the chips fade and slide in one after the other. Each waits 50 ms
  // longer than the one before, so the third begins after 100 ms.
  const isNews = useIsNews();
  const texts = "ulmera.hub.home.summary";
  const chips: SummaryChip[] = [];
  // The order of these checks is the order on screen and also sets the delays. A count of zero
  // adds no chip, so those after it move up.
  if (awaiting > 0) {
    chips.push({
      key: "awaiting",
      icon: <Mail />,
      label: translate(`${texts}.awaiting`, { count: awaiting }),
      onClick: () => flashHomeBlock("awaiting"),
    });
  }
  // The only chip about a single thing instead of a count. A meeting that is on is named by its
  // title alone; one still to come also gives the minutes left.
  if (meeting) {
    const { title, isLive, inMinutes, eventId } = meeting;
    chips.push({
      key: "meeting",
      icon: <Calendar />,
      label: isLive
        ? translate(`${texts}.meetingLive`, { title })
        : translate(`${texts}.meetingSoon`, { title, count: inMinutes }),
      // Opens the event itself, unlike the other chips. Without an id the click does nothing.
      onClick: () => eventId && openEventDetails(eventId),
    });
  }
  if (live > 0) {
    chips.push({
      key: "live",
      icon: <PhoneCall />,
      label: translate(`${texts}.live`, { count: live }),
      onClick: () => flashHomeBlock("live"),
    });
  }
  if (missed > 0) {
    chips.push({
      key: "missed",
      icon: <Bell />,
      label: translate(`${texts}.missed`, { count: missed }),
      onClick: () => flashHomeBlock("missed"),
    });
  }
  // Counts chats, not messages: twelve unread messages in two chats read as 2. The chip points to
  // the "continue" card, whose id it uses as its key.
  if (unreadChats > 0) {
    chips.push({
      key: "continue",
      icon: <MessageCircle />,
      label: translate(`${texts}.unreadChats`, { count: unreadChats }),
      onClick: () => flashHomeBlock("continue"),
      isQuiet: true,
    });
  }
  return (
    <div className="mb-4 flex flex-wrap items-center gap-x-5 gap-y-2 px-1">
      <h2 className="font-bold font-title text-2xl leading-8 tracking-tight max-sm:text-xl">
        {greeting}
      </h2>
      {chips.length === 0 ? (
        <p
          className={cn(
            "flex items-center gap-2 text-muted-foreground text-sm",
            !(isAgendaKnown && areNotificationsKnown) && "invisible",
          )}
        >
          <Check aria-hidden="true" className="size-4 stroke-2 text-success-text" />
          {translate(`${texts}.allClear`)}
        </p>
      ) : (
        <div className="flex min-w-0 flex-wrap gap-1.5">
          {chips.map(({ key, icon, label, onClick, isQuiet }, at) => (
            <button
              key={key}
              type="button"
              onClick={onClick}
              style={{ transitionDelay: `${at * 50}ms` }}
              className={cn(
                isNews.current &&
                  "transition-[opacity,translate] duration-240 starting:translate-y-1.5 starting:opacity-0 motion-reduce:transition-opacity",
                "flex h-8 max-w-full items-center gap-1.75 rounded-full pr-3 pl-2.5 font-semibold text-[0.8125rem] [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:stroke-2",
                isQuiet
                  ? "bg-tint-hover [&_svg]:text-muted-foreground"
                  : "bg-accent/13 [&_svg]:text-accent",
                focusRing,
              )}
            >
              {icon}
              <span className="truncate">{label}</span>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
