import type { UlmeraClient } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { shownTimelineId } from "./opening";

/** Loads the pinned messages of a timeline, unless they are there and nothing was pinned since. */
export async function loadPinnedMessages(client: UlmeraClient, timelineId: string): Promise<void> {
  const { pinRevisions } = client.stores;
  const revision = pinRevisions.get(timelineId);
  const known = pinnedByTimeline.get(timelineId);
  if (known?.loading || (known && revision !== undefined && known.revision === revision)) return;
  const before = known ?? { messages: [], isUnknown: true };
  pinnedByTimeline.setKey(timelineId, { ...before, loading: true });
  try {
    const { messages } = await client.timeline.listPinned(timelineId);
    const sorted = messages.toSorted((a, b) => Number(a.msgId - b.msgId));
    // The user signed out meanwhile.
    if (!pinnedByTimeline.has(timelineId)) return;
    pinnedByTimeline.setKey(timelineId, { messages: sorted, revision, loading: false });
  } catch {
    // What is known stays; the next pin or visit asks again.
    if (pinnedByTimeline.has(timelineId)) {
      pinnedByTimeline.setKey(timelineId, { ...before, loading: false });
    }
    return;
  }
  if (pinRevisions.get(timelineId) !== revision) await loadPinnedMessages(client, timelineId);
}

/** Keeps the pinned messages of the selected chat up to date. */
export const startPinnedWatcher: ClientWork = (client) => {
  const load = () => {
    const timelineId = shownTimelineId.get();
    if (timelineId !== null) void loadPinnedMessages(client, timelineId);
  };
  const stops = [
    shownTimelineId.listen(load),
    client.stores.pinRevisions.listen((changedId) => {
      if (changedId === undefined || changedId === shownTimelineId.get()) load();
    }),
  ];
  load();
  return () => {
    for (const stop of stops) stop();
    pinnedByTimeline.clear();
  };
};
