/*
 * Turns the client's stores into text that can be compared. agendaFacts takes a snapshot,
 * withEventsOf lays the events of an answer over it, and fingerprintOf joins everything into one
 * string. The events stay in a map by id until that last step, so single ones can be replaced,
 * while all other facts are already one text.
 */
import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import type { ClientStores } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";

/**
 * What decides which occurrences there are, and what the service says of them. Titles, descriptions,
 * covers and rooms don't: they show at once, without asking the service.
 */
export type AgendaFacts = { readonly events: ReadonlyMap<string, string>; readonly others: string };

/**
 * Sorting makes the text independent of the order in which a table holds its rows: b=2 and a=1
 * give "a=1|b=2". Lists inside a row keep their own order, so a reordered list does change the
 * text.
 */
const entries = <Row>(
  table: { entries(): Iterable<[string, Row]> },
  textOf: (row: Row) => string,
): string =>
  Array.from(table.entries(), ([key, row]) => `${key}=${textOf(row)}`)
    .sort()
    .join("|");

const whenAndWhere = ({ chatId, startsAtMs, durationMin, rrule, timezone }: ChatEvent): string =>
  [uuidToString(chatId), startsAtMs, durationMin, rrule, timezone].join(":");

export function agendaFacts(stores: ClientStores): AgendaFacts {
  const { events, myRsvps, eventRsvps, chats, chatMe, chatRoles } = stores;
  const others = [
    entries(myRsvps, ({ status }) => String(status)),
    entries(eventRsvps, (rsvps) =>
      rsvps.map(({ userId, status }) => `${uuidToString(userId)}:${status}`).join(),
    ),
    [...chats.keys()].sort().join(),
    entries(chatMe, ({ roleIds }) => roleIds.map(uuidToString).join()),
    entries(chatRoles, (roles) => roles.map(({ permissions }) => permissions.join(".")).join()),
  ];
  return {
    events: new Map(Array.from(events.entries(), ([id, event]) => [id, whenAndWhere(event)])),
    others: others.join("#"),
  };
}

/** The same with the events that an answer has brought. */
export function withEventsOf(facts: AgendaFacts, items: readonly AgendaItem[]): AgendaFacts {
  // An item without an event or an id gives an empty list, which flatMap drops.
  const brought = items.flatMap(({ event }): [string, string][] => {
    const id = uuidToString(event?.id);
    return event && id ? [[id, whenAndWhere(event)]] : [];
  });
  // The last entry of a key wins in a new Map, so a brought event replaces the known one with the
  // same id. The facts passed in stay as they were.
  return { ...facts, events: new Map([...facts.events, ...brought]) };
}

export const fingerprintOf = ({ events, others }: AgendaFacts): string =>
  `${entries(events, (text) => text)}#${others}`;
