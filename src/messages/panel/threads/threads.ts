import type { ThreadMeta } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineWindow } from "@/client/world/timeline-window";

/** Those that the service listed, brought up to date by what the client holds. The liveliest first. */
export function mergedThreads(
  listed: readonly ThreadMeta[],
  window: Pick<TimelineWindow, "threadMetas"> | undefined,
): readonly ThreadMeta[] {
  const threads = new Map(listed.map((meta) => [meta.rootMsgId, meta]));
  for (const meta of window?.threadMetas.values() ?? []) {
    if (meta.replyCount > 0) threads.set(meta.rootMsgId, meta);
  }
  return [...threads.values()].sort((a, b) => Number(b.lastReplyAtMs - a.lastReplyAtMs));
}
