import type { UlmeraClient } from "@/client/current-client";
import { threadKey, threadLoading } from "@/derived/messages/thread-loading";

export const SIDE_PANEL_PAGE_LIMIT = 50;

/** Loads threads: the newest replies, and the message they belong to unless it is there. */
export function createThreadLoader({ stores, timeline }: UlmeraClient) {
  /** By thread: the revision of the timeline that was loaded last. */
  const loadedRevisions = new Map<string, number>();

  const hasMessage = (timelineId: string, msgId: bigint) =>
    (stores.windows.get(timelineId)?.slices ?? []).some(({ messages }) =>
      messages.some((message) => message.msgId === msgId),
    );

  const load = async (timelineId: string, rootMsgId: bigint) => {
    const key = threadKey(timelineId, rootMsgId);
    const hasRoot = hasMessage(timelineId, rootMsgId);
    const revision = stores.timelineRevisions.get(timelineId);
    if (hasRoot && revision !== undefined && loadedRevisions.get(key) === revision) return;
    threadLoading.setKey(key, true);
    const replies = { direction: "before", anchorMsgId: 0n, threadRootMsgId: rootMsgId } as const;
    const root = { direction: "around", anchorMsgId: rootMsgId, activate: false } as const;
    try {
      await Promise.all([
        timeline.loadHistory(timelineId, { ...replies, limit: SIDE_PANEL_PAGE_LIMIT }),
        hasRoot || timeline.loadHistory(timelineId, root),
      ]);
      if (revision !== undefined) loadedRevisions.set(key, revision);
    } catch {
      // What is there is shown; opened again, the thread is loaded again.
    }
    threadLoading.setKey(key, false);
  };

  return {
    contentOf: (timelineId: string, rootMsgId: bigint) => ({
      key: `thread:${threadKey(timelineId, rootMsgId)}`,
      load: () => void load(timelineId, rootMsgId),
    }),
    stop: () => threadLoading.clear(),
  };
}
