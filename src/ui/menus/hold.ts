import { useEffect, useRef } from "react";

/**
 * The finger that opened a sheet by resting lifts above one of its rows: that is no press. A new
 * press ends the wait, for browsers that send no click after a long press.
 */
function ignoreReleaseOfFinger(): void {
  const stop = () => {
    window.removeEventListener("click", ignore, true);
    window.removeEventListener("pointerdown", stop, true);
  };
  const ignore = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    stop();
  };
  window.addEventListener("click", ignore, true);
  window.addEventListener("pointerdown", stop, true);
}

/** Calls back when a press has lasted; each start begins anew. */
export function useHold(delayMs: number, onHold: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const cancel = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);
  const start = () => {
    cancel();
    timer.current = setTimeout(() => {
      ignoreReleaseOfFinger();
      onHold();
    }, delayMs);
  };
  return { start, cancel };
}
