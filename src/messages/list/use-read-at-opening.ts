import { useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";

/**
 * How far the user had read when the list was opened: a divider that went by the current state would
 * walk along with the reader. `useCaughtUp` ends it.
 */
export function useReadAtOpening(lastReadMsgId: bigint, place: ListPlace) {
  const [readAtOpening, setReadAtOpening] = useState(lastReadMsgId);
  // It may become known a moment after the messages.
  if (readAtOpening === 0n && lastReadMsgId > 0n && !place.hasOpened) {
    setReadAtOpening(lastReadMsgId);
  }
  return [readAtOpening, setReadAtOpening] as const;
}

/** Where nothing was unread, what comes while the user looks on isn't set apart. */
export function useCaughtUp(
  { items, isOpened }: ShownItems,
  hasNewer: boolean,
  onCaughtUp: () => void,
): void {
  const isLive = useValue(ulmera().stores.syncPhase) === SyncPhase.Live;
  const hasDivider = items.some(({ kind }) => kind === "unread");
  const isCaughtUp = isOpened && isLive && !hasNewer && !hasDivider;
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once
  useEffect(() => {
    if (isCaughtUp) onCaughtUp();
  }, [isCaughtUp]);
}
