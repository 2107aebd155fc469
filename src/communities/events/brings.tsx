/*
 * Plugs events into the shell: hosts to mount, work that runs with the client, offers that fill
 * slots and take requests, a tab in the info panel and a dialog that an address can name. Opening
 * by request and by address both end in `openEventOrEventsTab`, while `loadChatEvents` keeps the
 * events of the chats on screen loaded.
 */
import { Calendar } from "lucide-react";
import type { ClientWork } from "@/client/tasks/client-work";
import { startAgendaSync } from "@/derived/events/agenda";
import { resetCalendarView } from "@/derived/events/calendar-view";
import { ensureChatEvents, forgetChatEvents } from "@/derived/events/chat-events";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import {
  isHubOpenAtom,
  peerSettingsChatIdAtom,
  selectedChatIdAtom,
} from "@/shell/navigation/navigation-state";
import { showEvent } from "@/shell/requests/chats";
import { chatEventBannerSlot } from "@/shell/slots/chat-header";
import { messageContent } from "@/shell/slots/message-bubble";
import { chatEventsSlot } from "@/shell/slots/right-panel";
import { SyncPhase } from "@/wire/phases";
import { EventDetailsHost } from "./EventDetailsHost";
import { closeEventDetails, eventDetailsTarget, openEventOrEventsTab } from "./event-details";
import { PlanEventHost, takePlans } from "./PlanEventHost";

/**
 * These three are imported dynamically, which keeps them out of the code that has to load first;
 * `loadAhead` is given the same three below.
 */
const ChatEventBanner = lazyPart(async () => (await import("./ChatEventBanner")).ChatEventBanner);
const InfoEventsSection = lazyPart(
  async () => (await import("./InfoEventsSection")).InfoEventsSection,
);
const EventCreatedCard = lazyPart(
  async () => (await import("./EventCreatedCard")).EventCreatedCard,
);

/**
 * The events of the chats that are open, or being administered; again when the line is back, or when
 * some may have been missed.
 */
const loadChatEvents: ClientWork = ({ stores: { syncPhase, listedEvents } }) => {
  const chats = [selectedChatIdAtom, peerSettingsChatIdAtom];
  const load = () => {
    // Nothing is requested while the line is down. `syncPhase` is among the stores listened to, so
    // this runs again once it is live.
    if (syncPhase.get() !== SyncPhase.Live) return;
    for (const chatId of chats.map((shown) => shown.get())) {
      if (chatId) void ensureChatEvents(chatId);
    }
  };
  const ends = [...chats, syncPhase, listedEvents].map((changing) => changing.listen(load));
  // A chat may be open before this work starts, and no change would announce it.
  load();
  // The listeners end first, so that nothing cleared afterwards can start another load.
  return () => {
    for (const end of ends) end();
    forgetChatEvents();
    closeEventDetails();
  };
};

/** Whoever comes back to the first page finds today, however long they were away. */
const resetCalendar: ClientWork = () => isHubOpenAtom.listen(() => resetCalendarView());

export const brings: Brings = {
  mounts: [EventDetailsHost, PlanEventHost],
  work: [
    startAgendaSync,
    loadChatEvents,
    resetCalendar,
    loadAhead(EventCreatedCard, ChatEventBanner, InfoEventsSection),
  ],
  offers: [
    takePlans,
    () => showEvent.take(({ chatId, eventId }) => void openEventOrEventsTab(chatId, eventId)),
    () => chatEventBannerSlot.fill(ChatEventBanner),
    () => chatEventsSlot.fill(InfoEventsSection),
    () => messageContent.event.fill(({ action }) => <EventCreatedCard action={action} />),
  ],
  infoTabs: [
    {
      id: "events",
      label: "ulmera.events.tab.title",
      icon: Calendar,
      load: (_, chatId) => void ensureChatEvents(chatId),
      Content: lazyPart(async () => (await import("./EventsTab")).EventsTab),
    },
  ],
  dialogs: [
    {
      key: "event",
      state: eventDetailsTarget,
      // Only the event's id is read, not the occurrence. An event applied from an id therefore
      // shows its running or next occurrence, and is looked for in the chat selected at that
      // moment, or in the agenda if there is none.
      read: () => eventDetailsTarget.get()?.eventId ?? null,
      apply: (eventId) => void openEventOrEventsTab(selectedChatIdAtom.get(), eventId),
      close: closeEventDetails,
    },
  ],
};
