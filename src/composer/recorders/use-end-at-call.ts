import { useEffect, useEffectEvent } from "react";
import { isInCallStore } from "@/derived/calls/is-in-call";

/** What is said in a call that begins is meant for nobody else: a recording ends there, and waits. */
export function useEndAtCall(end: () => void): void {
  const endNow = useEffectEvent(end);
  useEffect(
    () =>
      isInCallStore.listen(() => {
        if (isInCallStore.get()) endNow();
      }),
    [],
  );
}
