import { type UlmeraClient, ulmera } from "@/client/current-client";
import type { TableStore } from "@/lib/store/table-store";
import { pageLog } from "@/telemetry/page-log";

/** A list of which the service gives a page at a time. */
export type PagedList = {
  /** Asks for the next page; null when there is none. */
  readonly cursor: Uint8Array | null;
  readonly loading: boolean;
  /** That of the timeline when the first page was asked for. */
  readonly revision?: number;
};

type Wanted<List extends PagedList> = {
  readonly key: string;
  readonly timelineId: string;
  /** Gives what an answer adds to a list, and the next cursor. */
  load(
    client: UlmeraClient,
    cursor: Uint8Array | undefined,
  ): Promise<{ readonly nextCursor?: Uint8Array; add(list: List): Partial<List> }>;
  /** What the log says when that fails. */
  readonly failure: string;
  readonly details?: object;
};

type Options<List extends PagedList> = {
  readonly lists: TableStore<List>;
  readonly empty: List;
  /** Whether a page that failed can be asked for again before the list is loaded anew. */
  readonly keepsCursor: boolean;
};

/**
 * Loads lists of what is in a timeline. A first page takes the place of the whole list; it isn't
 * asked for while nothing has changed in the timeline since the last one.
 */
export function pagedLists<List extends PagedList>({ lists, empty, keepsCursor }: Options<List>) {
  /** By list: an answer counts only while no later request has begun. */
  const requests = new Map<string, number>();

  return async (wanted: Wanted<List>, isFirst: boolean): Promise<void> => {
    const { key, timelineId, failure, details } = wanted;
    const client = ulmera();
    const known = lists.get(key);
    const now = client.stores.timelineRevisions.get(timelineId);
    const isFresh = isFirst && now !== undefined && now === known?.revision;
    if (known?.loading || isFresh || (!isFirst && !known?.cursor)) return;

    const request = (requests.get(key) ?? 0) + 1;
    requests.set(key, request);
    const revision = isFirst ? now : known?.revision;
    lists.setKey(key, { ...(known ?? empty), loading: true });
    /** The list while it waits for this answer; it is gone with its client. */
    const current = () => (requests.get(key) === request ? lists.get(key) : undefined);
    try {
      const { nextCursor, add } = await wanted.load(
        client,
        isFirst ? undefined : (known?.cursor ?? undefined),
      );
      const list = current();
      if (!list) return;
      const base = isFirst ? empty : list;
      const cursor = nextCursor?.length ? nextCursor : null;
      lists.setKey(key, { ...base, ...add(base), cursor, revision, loading: false });
    } catch (error) {
      const list = current();
      if (!list) return;
      pageLog("web", "error", failure, { error: String(error), ...details });
      const cursor = keepsCursor ? list.cursor : null;
      lists.setKey(key, { ...list, cursor, loading: false });
    }
  };
}
