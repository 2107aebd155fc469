import { useEffect, useEffectEvent, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { SyncPhase } from "@/wire/phases";
import { newestIdOf } from "./items";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";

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
