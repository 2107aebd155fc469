import { useEffect, useEffectEvent } from "react";

const signsOfUser = ["keydown", "pointerdown", "pointermove", "wheel", "touchstart"] as const;

/** Calls back whenever somebody touches the keyboard, the mouse or the screen. */
export function useUserActs(onAct: () => void): void {
  const act = useEffectEvent((event: Event) => {
    // What moves under a resting pointer makes moves of its own.
    const isStill = event instanceof PointerEvent && event.type === "pointermove";
    if (!isStill || event.movementX !== 0 || event.movementY !== 0) onAct();
  });
  useEffect(() => {
    const ending = new AbortController();
    const options = { capture: true, passive: true, signal: ending.signal };
    for (const type of signsOfUser) window.addEventListener(type, (event) => act(event), options);
    return () => ending.abort();
  }, []);
}
