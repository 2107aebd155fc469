import { clientValue } from "@/client/client-value";
import { ulmera } from "@/client/current-client";
import { agendaLoaded } from "@/derived/events/agenda";
import { ensureChatEvents } from "@/derived/events/chat-events";
import type { Occurrence } from "@/derived/events/occurrences";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { openInfoPanel } from "@/shell/navigation/right-panel";

export type EventDetailsTarget = {
  readonly eventId: string;
  /** Without one the running or next occurrence is shown. */
  readonly occurrence?: Occurrence;
};

/** The event that the address names. It shows as soon as it is loaded. */
export const eventDetailsTarget = clientValue<EventDetailsTarget | null>(null);

export const openEventDetails = (eventId: string, occurrence?: Occurrence): void =>
  eventDetailsTarget.set({ eventId, occurrence });

export const closeEventDetails = (): void => eventDetailsTarget.set(null);

const agendaLoad = (): Promise<void> =>
  new Promise((resolve) => {
    const stop = agendaLoaded.listen((isLoaded) => {
      stop();
      if (isLoaded) resolve();
    });
    if (agendaLoaded.get()) resolve();
  });

/**
 * Opens an event that may not be loaded yet. One that is gone leads to the others of its chat, if
 * that is open.
 */
export async function openEventOrEventsTab(chatId: string | null, eventId: string): Promise<void> {
  const { events } = ulmera().stores;
  openEventDetails(eventId);
  if (events.has(eventId)) return;
  const target = eventDetailsTarget.get();
  await (chatId ? ensureChatEvents(chatId) : agendaLoad());
  if (events.has(eventId) || eventDetailsTarget.get() !== target) return;
  closeEventDetails();
  if (chatId && chatId === selectedChatIdAtom.get()) openInfoPanel(chatId, "events");
}
