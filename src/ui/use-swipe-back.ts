/*
 * Turns touches on a panel into a sideways drag that either goes back or springs home. `start`
 * records a gesture, `move` decides its axis and drags panel and underlay along, and `finish`
 * hands the distance and speed to `settle`, which animates the rest and then calls `onBack` or
 * clears the styles. The handlers share one `gesture` and one settle timer inside the effect, so
 * whatever reruns the effect drops both and resets the inline styles.
 */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { clamp } from "@/lib/clamp";
import {
  isSwipeCommitted,
  SWIPE_THRESHOLDS,
  type SwipeAxis,
  swipeAxis,
  swipeUnderlayOffset,
} from "./swipe";

const SWIPE_SETTLE_TRANSITION = "transform 300ms cubic-bezier(0.32, 0.72, 0, 1)";
/**
 * A little longer than the 300 ms transition, so the panel has arrived before the timer acts.
 */
const SWIPE_SETTLE_MS = 320;
/** Sideways movements there mean something else. */
const SWIPE_EXCLUDED_SELECTOR = 'input, textarea, [contenteditable="true"], [data-no-swipe-back]';

type Gesture = {
  startX: number;
  startY: number;
  lastX: number;
  lastTime: number;
  /** Pixels per millisecond. */
  velocity: number;
  width: number;
  axis: SwipeAxis;
};

/** Something between the target and the panel scrolls sideways itself. */
function hasHorizontalScrollAncestor(target: Element, panel: Element): boolean {
  // Climbs from the target and stops before the panel, whose own scrolling doesn't count.
  for (let element = target; element !== panel; ) {
    // Both widths are rounded to whole pixels, so a difference of one doesn't mean that anything
    // scrolls.
    const isWider = element.scrollWidth > element.clientWidth + 1;
    if (isWider && /auto|scroll/.test(getComputedStyle(element).overflowX)) return true;
    if (!element.parentElement) return false;
    element = element.parentElement;
  }
  return false;
}

function canStart({ touches, target }: TouchEvent, panel: Element): boolean {
  const [touch] = touches;
  if (touches.length !== 1 || !touch || !(target instanceof Element)) return false;
  const { left, width } = panel.getBoundingClientRect();
  const x = touch.clientX - left;
  // Refuses a touch too close to the panel's left edge, or beyond its right one.
  if (x < SWIPE_THRESHOLDS.edgeGuardPx || x >= width) return false;
  return !target.closest(SWIPE_EXCLUDED_SELECTOR) && !hasHorizontalScrollAncestor(target, panel);
}

type Options = {
  enabled: boolean;
  panelRef: RefObject<HTMLElement | null>;
  /** What comes into view below the panel. */
  underlayRef?: RefObject<HTMLElement | null>;
  onBack: () => void;
};

/** Lets a finger push the panel away to the right, which goes back. */
export function useSwipeBack({ enabled, panelRef, underlayRef, onBack }: Options): void {
  // Calls the newest `onBack` without making it a dependency; an inline function from the caller
  // would otherwise rerun the effect on each render and cut a swipe short.
  const goBack = useEffectEvent(onBack);
  useEffect(() => {
    const panel = panelRef.current;
    const underlay = underlayRef?.current;
    if (!enabled || !panel) return;
    let gesture: Gesture | null = null;
    let settling: ReturnType<typeof setTimeout> | undefined;
    let settlingFrame = 0;

    // Without `panelX` the inline transforms are removed, not set to 0, so the stylesheet applies
    // again.
    const style = (transition: string, panelX?: number, underlayX = 0) => {
      const isFree = panelX === undefined;
      panel.style.transition = transition;
      panel.style.transform = isFree ? "" : `translateX(${panelX}px)`;
      if (!underlay) return;
      underlay.style.transition = transition;
      underlay.style.transform = isFree ? "" : `translateX(${underlayX}px)`;
    };
    const moveTo = (distance: number, width: number, transition: string) =>
      style(transition, distance, swipeUnderlayOffset(distance, width));

    const settle = (width: number, isBack: boolean) => {
      // The transition is in place a frame before the transform changes, so the panel glides from
      // where the finger left it.
      panel.style.transition = SWIPE_SETTLE_TRANSITION;
      if (underlay) underlay.style.transition = SWIPE_SETTLE_TRANSITION;
      settlingFrame = requestAnimationFrame(() => {
        // Another finger may have taken the panel meanwhile.
        if (gesture?.axis !== "horizontal")
          moveTo(isBack ? width : 0, width, SWIPE_SETTLE_TRANSITION);
      });
      settling = setTimeout(() => {
        // After going back the panel stays pushed out; its styles are reset by the cleanup, once
        // `enabled` turns false or the component goes.
        if (isBack) goBack();
        else style("");
      }, SWIPE_SETTLE_MS);
    };

    const start = (event: TouchEvent) => {
      const [touch] = event.touches;
      // A second finger doesn't replace the gesture that is under way.
      if (gesture || !touch || !canStart(event, panel)) return;
      gesture = {
        startX: touch.clientX,
        startY: touch.clientY,
        lastX: touch.clientX,
        lastTime: event.timeStamp,
        velocity: 0,
        width: panel.getBoundingClientRect().width,
        axis: "undecided",
      };
    };
    const move = ({ touches, timeStamp }: TouchEvent) => {
      const [touch] = touches;
      if (!gesture || !touch || touches.length !== 1) return;
      const dx = touch.clientX - gesture.startX;
      if (gesture.axis === "undecided") {
        gesture.axis = swipeAxis(dx, touch.clientY - gesture.startY);
      }
      // Once vertical, the gesture is given up for good: the finger has to be lifted and put down
      // again to swipe.
      if (gesture.axis === "vertical") gesture = null;
      if (gesture?.axis !== "horizontal") return;
      // Not sooner: after a mere tap the panel would stay wherever it was on its way.
      clearTimeout(settling);
      // Two events can carry the same time; at least 1 ms keeps the division finite.
      const elapsed = Math.max(1, timeStamp - gesture.lastTime);
      // The speed of the latest step alone, not of the whole swipe: 24 px in 16 ms gives 1.5, and
      // a move to the left gives a negative value.
      gesture.velocity = (touch.clientX - gesture.lastX) / elapsed;
      gesture.lastX = touch.clientX;
      gesture.lastTime = timeStamp;
      // Left of its starting point the finger leaves the panel at 0. No transition, or the panel
      // would lag behind the finger.
      moveTo(clamp(dx, 0, gesture.width), gesture.width, "none");
    };
    const finish = (isCancelled: boolean) => {
      const ended = gesture;
      // Cleared before `settle`, whose frame moves nothing while a horizontal gesture is held.
      gesture = null;
      if (ended?.axis !== "horizontal") return;
      const { lastX, startX, velocity, width } = ended;
      const distance = clamp(lastX - startX, 0, width);
      // A touch that the browser cancels returns the panel to 0, however far it had come.
      settle(width, !isCancelled && isSwipeCommitted(distance, velocity, width));
    };
    const end = () => finish(false);
    const cancel = () => finish(true);

    panel.addEventListener("touchstart", start, { passive: true });
    panel.addEventListener("touchmove", move, { passive: true });
    panel.addEventListener("touchend", end);
    panel.addEventListener("touchcancel", cancel);
    return () => {
      panel.removeEventListener("touchstart", start);
      panel.removeEventListener("touchmove", move);
      panel.removeEventListener("touchend", end);
      panel.removeEventListener("touchcancel", cancel);
      clearTimeout(settling);
      // The browser's own Back may come first: the panel would stay away with the next chat in it.
      cancelAnimationFrame(settlingFrame);
      style("");
    };
  }, [enabled, panelRef, underlayRef]);
}
