import { uuidToString } from "@/schema/ids";
import type { World } from "../world/world";
import type { TimelineZone } from "../zones/timeline/timeline-zone";

const FIRST_DELAY_MS = 1500;
const MOST_WINDOWS = 20;
const PAUSE_MS = 150;
/** How long after the user opened something nothing is loaded ahead. */
const GIVE_WAY_MS = 800;

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Loads the last messages of the newest chats before the user opens them, never in their way. */
export function startWindowPrefetch(
  world: World,
  timeline: Pick<TimelineZone, "open" | "lastInteractiveOpenMs">,
): () => void {
  let isCancelled = false;

  const untilUserRests = async () => {
    while (!isCancelled && Date.now() - timeline.lastInteractiveOpenMs.get() < GIVE_WAY_MS) {
      await wait(GIVE_WAY_MS);
    }
  };
  const prefetchWindows = async () => {
    await wait(FIRST_DELAY_MS);
    for (const timelineId of newestTimelines(world)) {
      await untilUserRests();
      if (isCancelled) return;
      if (world.tables.windows.get(timelineId)?.messages.length) continue;
      // Opened by the user, it is loaded again, and then they hear of a failure.
      await timeline.open(timelineId, { preservePosition: true, background: true }).catch(() => {});
      await wait(PAUSE_MS);
    }
  };
  void prefetchWindows();
  return () => {
    isCancelled = true;
  };
}

function newestTimelines({ tables: { chats, lastMessages } }: World): string[] {
  const timeOf = (timelineId: string) => lastMessages.get(timelineId)?.createdAtMs ?? 0n;
  return [...chats.values()]
    .flatMap(({ timelineId }) => uuidToString(timelineId) ?? [])
    .sort((a, b) => Number(timeOf(b) - timeOf(a)))
    .slice(0, MOST_WINDOWS);
}
