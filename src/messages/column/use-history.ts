import { useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { errorToastText } from "@/client/errors/error-texts";
import { useDerived, useRow } from "@/lib/store/hooks";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { timelineOpening, timelineRefusals } from "./opening";

const pageLimit = 30;
const aroundLimit = 40;
/** A list that reaches its edge asks again at once: without a line it would never stop. */
const pauseAfterFailureMs = 2000;

/** Loads what lies beyond the part of a timeline's history that is on screen. */
export type History = {
  readonly isPaging: Readable<boolean>;
  loadOlder(): void;
  loadNewer(): void;
  /** Whether the newest messages are on screen then. */
  jumpToTail(): Promise<boolean>;
  /** Whether the message is on screen then. */
  loadAround(msgId: bigint): Promise<boolean>;
};

function createHistory(timelineId: string): History {
  const { stores, timeline } = ulmera();
  const isPaging = new ValueStore(false);
  let running = 0;

  const run = async (load: () => Promise<void>): Promise<boolean> => {
    running++;
    isPaging.set(true);
    try {
      await load();
      return true;
    } catch {
      await new Promise((resolve) => setTimeout(resolve, pauseAfterFailureMs));
      return false;
    } finally {
      running--;
      isPaging.set(running > 0);
    }
  };
  const loadPage = (direction: "before" | "after", edge: 0 | -1) => {
    const anchor = stores.windows.get(timelineId)?.messages.at(edge);
    if (!anchor) return;
    const query = { direction, anchorMsgId: anchor.msgId, limit: pageLimit };
    void run(() => timeline.loadHistory(timelineId, query));
  };
  return {
    isPaging,
    loadOlder: () => loadPage("before", 0),
    loadNewer: () => loadPage("after", -1),
    jumpToTail: () => run(() => timeline.open(timelineId, { toTail: true })),
    loadAround: (anchorMsgId) => {
      const query = { direction: "around", anchorMsgId, limit: aroundLimit } as const;
      return run(() => timeline.loadHistory(timelineId, query));
    },
  };
}

export const useHistory = (timelineId: string): History =>
  useMemo(() => createHistory(timelineId), [timelineId]);

/** What the list has to know of the history around its messages. */
export function useHistoryState(timelineId: string, { isPaging }: History) {
  const { stores } = ulmera();
  const isLoading = useDerived(() => {
    const isOpening = timelineOpening.get(timelineId) ?? !stores.windows.get(timelineId);
    return isPaging.get() || isOpening;
  }, [timelineId, isPaging, stores]);
  const hasOlder = useDerived(
    () => stores.windows.get(timelineId)?.hasOlder ?? true,
    [timelineId, stores],
  );
  const hasNewer = useDerived(
    () => stores.windows.get(timelineId)?.atTail === false,
    [timelineId, stores],
  );
  const refusal = useRow(timelineRefusals, timelineId);
  return { isLoading, hasOlder, hasNewer, refusal: refusal && errorToastText(refusal) };
}
