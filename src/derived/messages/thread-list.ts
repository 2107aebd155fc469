import type { Message, ThreadMeta } from "@proto/ulmera/v1/domain/timeline_pb";
import { TableStore } from "@/lib/store/table-store";
import { type PagedList, pagedLists } from "./paged-lists";

/** The threads of a timeline, as far as they are loaded. */
export type ThreadList = PagedList & {
  /** Those with the latest replies first. */
  readonly metas: readonly ThreadMeta[];
  /** The messages that they belong to, by the text of their ids. */
  readonly roots: ReadonlyMap<string, Message>;
};

const nothing: ThreadList = { metas: [], roots: new Map(), cursor: null, loading: false };

/** By timeline. */
export const threadListStore = new TableStore<ThreadList>();

const loadPage = pagedLists({ lists: threadListStore, empty: nothing, keepsCursor: false });

const loadThreadListPage = (timelineId: string, isFirst: boolean) =>
  loadPage(
    {
      key: timelineId,
      timelineId,
      async load({ timeline }, cursor) {
        const answer = await timeline.listThreads(timelineId, cursor);
        return {
          nextCursor: answer.page?.nextCursor,
          add: ({ metas, roots }) => ({
            metas: [...metas, ...answer.threads],
            roots: new Map([
              ...roots,
              ...answer.roots.map((root) => [`${root.msgId}`, root] as const),
            ]),
          }),
        };
      },
      failure: "[content] listThreads failed",
    },
    isFirst,
  );

/** Loads the latest threads, unless nothing has changed since. */
export const reloadThreadList = (timelineId: string): void =>
  void loadThreadListPage(timelineId, true);

export const loadMoreThreads = (timelineId: string): void =>
  void loadThreadListPage(timelineId, false);
