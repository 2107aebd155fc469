/*
 * Slides a panel in over the window and out again, drawn into the body. Three states follow one
 * another: mounted beyond the right edge, shown, then ready, when the children replace the
 * skeleton. Closing turns shown off at once and the other two after the slide.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { leavePart } from "@/ui/overlays/focus-trail";
import { prefersStillness } from "@/ui/stillness";
import { useSwipeBack } from "@/ui/use-swipe-back";
import { RightPanelSkeleton } from "./RightPanelSkeleton";

/**
 * Must match the duration-300 of the sheet's class, or it is unmounted before or after its slide
 * ends.
 */
export const COMPACT_SHEET_MS = 300;

/** Waits until what was just drawn is on the screen: only then can it move from there. */
function afterPaint(run: () => void): () => void {
  // Holds whichever frame is pending, so that cancelling works before and after the first one.
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(run);
  });
  return () => cancelAnimationFrame(frame);
}

type Props = { open: boolean; onClose: () => void; className?: string; children: ReactNode };

/** A panel over the whole window of a phone. It slides in empty, which no content can disturb. */
export function CompactPanelSheet({ open, onClose, className, children }: Props) {
  const [isMounted, setMounted] = useState(open);
  const [isShown, setShown] = useState(false);
  const [isReady, setReady] = useState(false);
  // Set while rendering, so the sheet is in place before effects run.
  if (open && !isMounted) {
    setMounted(true);
    // What doesn't slide has nothing to wait for.
    if (prefersStillness()) {
      setShown(true);
      setReady(true);
    }
  }
  if (!open && isShown) setShown(false);

  useEffect(() => {
    if (!open) {
      // Opening again within the 300 ms clears this timer, and the content stays as it was.
      const timer = setTimeout(() => {
        setMounted(false);
        setReady(false);
      }, COMPACT_SHEET_MS);
      return () => clearTimeout(timer);
    }
    const cancel = afterPaint(() => setShown(true));
    // The extra 20 ms let the slide finish before the content is drawn.
    const timer = setTimeout(() => setReady(true), COMPACT_SHEET_MS + 20);
    return () => {
      cancel();
      clearTimeout(timer);
    };
  }, [open]);

  const sheet = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (!open && sheet.current) leavePart(sheet.current);
  }, [open]);
  useSwipeBack({ enabled: open && isReady, panelRef: sheet, onBack: onClose });

  if (!isMounted) return null;
  return createPortal(
    <aside
      ref={sheet}
      inert={!open}
      className={cn(
        "fixed inset-x-0 top-0 z-(--level-float) flex h-(--app-h) flex-col bg-chat-background pt-(--safe-top) pb-(--safe-bottom) transition-transform duration-300 ease-slide motion-reduce:transition-none",
        !isShown && "transform-[translateX(100%)]",
        className,
      )}
    >
      {isReady ? children : <RightPanelSkeleton />}
    </aside>,
    document.body,
  );
}
