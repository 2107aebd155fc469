/*
 * Keeps, for each timeline and tab, the messages found by a search for the tab's kinds, with the
 * polls and checklists that belong to them. A reload or a request for more goes through the shared
 * pager, which decides whether to ask at all and writes the outcome to the store. Here it is only
 * settled what to ask for and how an answer is joined to the list. Callers get no promise: they
 * watch the store for rows and `loading`.
 */
import type { Message, Poll, Todo } from "@proto/ulmera/v1/domain/timeline_pb";
import { TableStore } from "@/lib/store/table-store";
import { CONTENT_TAB_KINDS, type ContentTabId } from "./content-kinds";
import { type PagedList, pagedLists } from "./paged-lists";

/** What of one kind was shared in a timeline, as far as it is loaded. */
export type SharedContent = PagedList & {
  /** The newest first. */
  readonly rows: readonly Message[];
  /** By the text of their message's id. */
  readonly polls: ReadonlyMap<string, Poll>;
  readonly todos: ReadonlyMap<string, Todo>;
};

/**
 * The start of each first page, shared by all tabs. Joining a page builds new arrays and maps, so
 * this one stays empty.
 */
const nothing: SharedContent = {
  rows: [],
  polls: new Map(),
  todos: new Map(),
  cursor: null,
  loading: false,
};

/** By `sharedContentKey`. */
export const sharedContentStore = new TableStore<SharedContent>();

export const sharedContentKey = (timelineId: string, tabId: ContentTabId): string =>
  `${timelineId}:${tabId}`;

/**
 * With `keepsCursor` a page that failed can be asked for again from the same place.
 */
const loadPage = pagedLists({ lists: sharedContentStore, empty: nothing, keepsCursor: true });

const loadSharedContentPage = (timelineId: string, tab: ContentTabId, isFirst: boolean) =>
  loadPage(
    {
      key: sharedContentKey(timelineId, tab),
      timelineId,
      async load({ timeline }, cursor) {
        const answer = await timeline.search("", timelineId, cursor, CONTENT_TAB_KINDS[tab]);
        return {
          nextCursor: answer.page?.nextCursor,
          // The pager passes in the list to build on: the empty one for a first page, otherwise
          // the one in the store when the answer arrives.
          add: ({ rows, polls, todos }) => ({
            rows: [...rows, ...answer.messages],
            polls: withRecords(polls, answer.polls),
            todos: withRecords(todos, answer.todos),
          }),
        };
      },
      failure: "[content] search failed",
      details: { tab },
    },
    isFirst,
  );

/**
 * A record that comes again replaces the earlier one, as a map keeps the last value of a key.
 */
const withRecords = <Row extends { msgId: bigint }>(
  known: ReadonlyMap<string, Row>,
  rows: readonly Row[],
): ReadonlyMap<string, Row> =>
  new Map([...known, ...rows.map((row) => [String(row.msgId), row] as const)]);

/** Loads what was shared last, unless nothing has changed since. */
export const reloadSharedContent = (timelineId: string, tab: ContentTabId): void =>
  void loadSharedContentPage(timelineId, tab, true);

/**
 * Does nothing while a page is loading or when there is no cursor. A tab that was never loaded has
 * none, so a reload has to come first.
 */
export const loadMoreSharedContent = (timelineId: string, tab: ContentTabId): void =>
  void loadSharedContentPage(timelineId, tab, false);
