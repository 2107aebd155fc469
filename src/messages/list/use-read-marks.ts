import { useEffect, useEffectEvent, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import { isDialogOpen } from "@/ui/overlays/is-dialog-open";
import type { ListPlace } from "./place";
import { readMark } from "./read-mark";
import { watchSeen } from "./seen";
import type { ShownItems } from "./use-shown-items";
import { useUserActs } from "./use-user-acts";

const flushAfterMs = 300;

type Options = {
  readonly place: ListPlace;
  readonly isSearching: boolean;
  readonly lastReadMsgId: bigint;
  /** The newest message of the timeline; null in lists that show only some of its messages. */
  readonly tailId: bigint | null;
  /** Nobody has seen yet what is in view. */
  readonly isLeftBehind: boolean;
  readonly onReadTo?: (msgId: bigint) => void;
};

/**
 * Tells how far the user has read: what they saw while the page had the focus. What came in their
 * absence, or behind a dialog, waits for the next sign of them.
 */
export function useReadMarks({ items, window, isOpened }: ShownItems, options: Options): void {
  const { place, isSearching, lastReadMsgId, tailId, onReadTo } = options;
  const [seenId, reportedId] = [useRef(0n), useRef(0n)];
  const isLeftBehind = useRef(options.isLeftBehind);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isAway = useValue(place.isAway);

  const flush = useEffectEvent(() => {
    timer.current = undefined;
    // What was seen counts as soon as the user is back.
    if (!isOpened || isSearching || !onReadTo || !document.hasFocus()) return;
    if (isLeftBehind.current || isDialogOpen()) return;
    // A call may lie over the whole app.
    if (place.view.root.closest("[inert]")) return;
    const mark = readMark({
      seenId: seenId.current,
      tailId: place.follows ? tailId : null,
      reportedId: reportedId.current,
      lastReadMsgId,
    });
    if (mark === null) return;
    reportedId.current = mark;
    onReadTo(mark);
  });
  const schedule = useEffectEvent(() => {
    timer.current ??= setTimeout(() => flush(), flushAfterMs);
  });

  useUserActs(() => {
    isLeftBehind.current = false;
    schedule();
  });

  useEffect(() => {
    const onFocus = () => schedule();
    globalThis.addEventListener("focus", onFocus);
    return () => {
      globalThis.removeEventListener("focus", onFocus);
      clearTimeout(timer.current);
      timer.current = undefined;
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows on the page follow from these
  useEffect(() => {
    if (!isOpened) return;
    const unread = place.rows.filter(({ dataset }) => dataset.mlunread);
    return watchSeen(unread, place.view, (rows) => {
      const ids = rows.map(({ dataset }) => BigInt(dataset.mlunread ?? 0));
      for (const id of ids) if (id > seenId.current) seenId.current = id;
      schedule();
    });
  }, [place, items, window, isOpened, lastReadMsgId]);

  // The end of the chat counts also when its last messages aren't shown.
  useEffect(() => {
    if (isOpened && !isAway && tailId !== null && tailId > lastReadMsgId) schedule();
  }, [isOpened, isAway, tailId, lastReadMsgId]);
}
