import { useEffect, useState } from "react";

/** As long as the layout takes to slide the column away. */
const slideMs = 300;

/**
 * What was open stays on screen while it slides away. `view` is null when nothing is open, and has to
 * be the same object as long as it is the same view.
 */
export function useUntilGone<View extends object>(view: View | null, slides: boolean): View | null {
  const [last, setLast] = useState(view);
  if (view && view !== last) setLast(view);
  const isLeaving = slides && view === null && last !== null;
  useEffect(() => {
    if (view !== null) return;
    const timer = setTimeout(() => setLast(null), slideMs);
    return () => clearTimeout(timer);
  }, [view]);
  return isLeaving ? last : view;
}
