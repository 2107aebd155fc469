import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";
import { rowsOfItem } from "./items";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";

/**
 * How far the user had read when the list was opened: a divider that went by the current state would
 * walk along with the reader. `useCaughtUp` ends it.
 */
export function useReadAtOpening(lastReadMsgId: bigint, place: ListPlace) {
  const [readAtOpening, setReadAtOpening] = useState(lastReadMsgId);
  // It may become known a moment after the messages.
  if (readAtOpening === 0n && lastReadMsgId > 0n && !place.hasStood) {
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

/** 0 while the service has none of them. */
export const newestIdOf = (items: ShownItems["items"]): bigint =>
  items.flatMap(rowsOfItem).findLast(({ msgId }) => msgId > 0n)?.msgId ?? 0n;

/** A page that wakes up hears only now what it missed. */
const wakingMs = 3000;

/**
 * What comes to the end of the list while the user is elsewhere is set apart from what they saw.
 * `onSeen` is told what that was; 0 when nothing has to be set apart.
 */
export function useAbsence(
  { items, isOpened }: ShownItems,
  place: ListPlace,
  onSeen: (msgId: bigint) => void,
): void {
  const { syncPhase } = ulmera().stores;
  const seenId = useRef(0n);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const endAbsence = useEffectEvent(() => {
    if (syncPhase.get() !== SyncPhase.Live) return comeBack();
    seenId.current = 0n;
    if (!items.some(({ kind }) => kind === "unread")) onSeen(0n);
  });
  const comeBack = () => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => endAbsence(), wakingMs);
  };
  const leave = useEffectEvent(() => {
    clearTimeout(timer.current);
    // Who has only just come back hasn't seen more than before.
    if (isOpened && place.follows && seenId.current === 0n) seenId.current = newestIdOf(items);
  });
  const turn = useEffectEvent((event: Event) => {
    const isGone = event.type === "blur" || document.visibilityState === "hidden";
    if (isGone) leave();
    else comeBack();
  });
  useEffect(() => {
    const ending = new AbortController();
    const listen = (target: EventTarget, type: string) =>
      target.addEventListener(type, (event) => turn(event), { signal: ending.signal });
    listen(window, "blur");
    listen(window, "focus");
    // Phones put a page aside without taking its focus.
    listen(document, "visibilitychange");
    return () => {
      ending.abort();
      clearTimeout(timer.current);
    };
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: told when messages come
  useEffect(() => {
    if (seenId.current > 0n && newestIdOf(items) > seenId.current) onSeen(seenId.current);
  }, [items]);
}
