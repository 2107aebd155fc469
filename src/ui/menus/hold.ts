import { useEffect, useRef } from "react";

/** After the finger has lifted, a click that belongs to it comes within this time. */
const lateClickMs = 400;

/** The finger that opened a sheet by resting lifts above one of its rows: that is no press. */
function ignoreReleaseOfFinger(): void {
  const ending = new AbortController();
  const options = { capture: true, signal: ending.signal };
  const stop = () => ending.abort();
  const ignore = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    stop();
  };
  window.addEventListener("click", ignore, options);
  window.addEventListener("pointerdown", stop, options);
  window.addEventListener("pointerup", () => setTimeout(stop, lateClickMs), options);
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
