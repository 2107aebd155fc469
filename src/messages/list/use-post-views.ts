import { useEffect } from "react";
import type { ListPlace } from "./place";
import { reportPostViews } from "./post-views";
import { watchSeen } from "./seen";
import type { ShownItems } from "./use-shown-items";

/** Reports the posts of a channel that the user sees. */
export function usePostViews(
  { items, window, isOpened }: ShownItems,
  place: ListPlace,
  timelineId: string,
): void {
  // Begun anew with every change, so that a post that stays in view is counted again later.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows on the page follow from these
  useEffect(() => {
    if (!isOpened) return;
    const posts = place.rows.filter(({ dataset }) => dataset.mlpost);
    return watchSeen(posts, place.view, (rows) =>
      reportPostViews(
        timelineId,
        rows.map(({ dataset }) => BigInt(dataset.mlpost ?? 0)),
      ),
    );
  }, [place, items, window, isOpened, timelineId]);
}
