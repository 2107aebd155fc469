import { useCallback, useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { timelineOpening } from "./opening";

const pageLimit = 30;
/** A list that reaches its edge asks again at once: without a line it would never stop. */
const pauseAfterFailureMs = 2000;

/** Loads what lies beyond the part of the history that is on screen. */
export function useHistory(timelineId: string) {
  const { stores, timeline } = ulmera();
  const [isPaging, setPaging] = useState(false);
  const isOpening = useDerived(
    () => timelineOpening.get(timelineId) ?? stores.windows.get(timelineId) === undefined,
    [timelineId, stores],
  );

  const run = useCallback(async (load: () => Promise<void>): Promise<boolean> => {
    setPaging(true);
    try {
      await load();
      return true;
    } catch {
      await new Promise((resolve) => setTimeout(resolve, pauseAfterFailureMs));
      return false;
    } finally {
      setPaging(false);
    }
  }, []);

  const actions = useMemo(() => {
    const loadPage = (direction: "before" | "after", edge: 0 | -1) => {
      const anchor = stores.windows.get(timelineId)?.messages.at(edge);
      if (!anchor) return;
      const query = { direction, anchorMsgId: anchor.msgId, limit: pageLimit };
      void run(() => timeline.loadHistory(timelineId, query));
    };
    return {
      loadOlder: () => loadPage("before", 0),
      loadNewer: () => loadPage("after", -1),
      jumpToTail: () => void run(() => timeline.open(timelineId, { toTail: true })),
      loadAround: (msgId: bigint) =>
        run(() =>
          timeline.loadHistory(timelineId, { direction: "around", anchorMsgId: msgId, limit: 40 }),
        ),
    };
  }, [timelineId, stores, timeline, run]);
  return { isLoading: isPaging || isOpening, ...actions };
}
