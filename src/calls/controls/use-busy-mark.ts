import { useRef, useState } from "react";
import type { BusyMark } from "../busy-mark";

export function useBusyMark(): BusyMark {
  const [isBusy, setBusy] = useState(false);
  // Two presses may come before the buttons are drawn anew.
  const isRunning = useRef(false);
  const end = () => {
    isRunning.current = false;
    setBusy(false);
  };
  const run = (work: () => Promise<unknown>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    // What a device or the room refuses they say themselves.
    work().then(end, end);
  };
  return { isBusy, run };
}
