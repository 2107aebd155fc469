import { type PointerEvent as PointerPress, useEffect, useState } from "react";

/** Pulled this far of its height, or flicked this fast (in px a second), the sheet closes. */
const closingShare = 0.3;
const closingSpeed = 500;
/** What a finger did before doesn't count for its speed. */
const speedMs = 100;
/** A press that trembles is no pull. */
const leastPullPx = 3;

/** What a finger moves by itself. */
const ownGestures = 'input, textarea, select, [contenteditable="true"], [role="slider"]';

/** A press here may pull the sheet: nothing between it and the sheet takes a downward pull. */
function isPullable(target: Element, sheet: Element): boolean {
  if (target.closest(ownGestures)) return false;
  for (let element: Element | null = target; element; element = element.parentElement) {
    if (element === sheet) return true;
    if (element.scrollTop > 0) return false;
  }
  // Not inside: an overlay opened from the sheet, whose events also arrive here.
  return false;
}

/** Keeps the browser from scrolling while a finger pulls the sheet. */
function holdScrolling(sheet: HTMLElement): () => void {
  let start: Touch | undefined;
  const onStart = (event: TouchEvent) => {
    const isPull = event.touches.length === 1 && isPullable(event.target as Element, sheet);
    start = isPull ? event.touches[0] : undefined;
  };
  const onMove = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!start || !touch || !event.cancelable) return;
    const down = touch.clientY - start.clientY;
    if (down > Math.abs(touch.clientX - start.clientX)) event.preventDefault();
  };
  sheet.addEventListener("touchstart", onStart, { passive: true });
  sheet.addEventListener("touchmove", onMove, { passive: false });
  return () => {
    sheet.removeEventListener("touchstart", onStart);
    sheet.removeEventListener("touchmove", onMove);
  };
}

/** Moves the sheet with the pointer until that lets go of it, and then back. */
function followPull(sheet: HTMLElement, press: PointerEvent, close: () => void): void {
  const letGo = new AbortController();
  let offset = 0;
  let path = [press];
  const follow = (event: PointerEvent) => {
    path = [...path.filter(({ timeStamp }) => event.timeStamp - timeStamp < speedMs), event];
    const pulled = event.clientY - press.clientY;
    if (offset === 0 && pulled < leastPullPx) return;
    offset = Math.max(0, pulled);
    sheet.style.transform = `translateY(${offset}px)`;
  };
  const end = (event: PointerEvent) => {
    letGo.abort();
    const [first = event] = path.filter(({ timeStamp }) => event.timeStamp - timeStamp < speedMs);
    const seconds = Math.max(1, event.timeStamp - first.timeStamp) / 1000;
    const isFlicked = offset > 0 && (event.clientY - first.clientY) / seconds > closingSpeed;
    if (event.type === "pointerup" && (isFlicked || offset > sheet.offsetHeight * closingShare)) {
      close();
    }
    // Also when it closes: with the same curve both movements make one.
    const easing = "cubic-bezier(0.32, 0.72, 0, 1)";
    sheet.animate([{ transform: `translateY(${offset}px)` }, {}], { duration: 250, easing });
    sheet.style.transform = "";
  };
  const listen = (name: "pointermove" | "pointerup" | "pointercancel", act: typeof follow) =>
    addEventListener(name, (event) => event.pointerId === press.pointerId && act(event), {
      signal: letGo.signal,
    });
  listen("pointermove", follow);
  listen("pointerup", end);
  listen("pointercancel", end);
}

/**
 * The properties that let a finger pull a sheet down to close it, from wherever nothing scrolls; a
 * mouse only has the handle, because elsewhere it selects text. Without `close` the sheet stays.
 */
export function useSheetDrag(close: (() => void) | undefined) {
  const [sheet, setSheet] = useState<HTMLElement | null>(null);
  const canClose = close !== undefined;

  useEffect(() => {
    if (sheet && canClose) return holdScrolling(sheet);
  }, [sheet, canClose]);

  const pull = (event: PointerPress<HTMLElement>) => {
    const target = event.target as Element;
    const isAllowed =
      event.pointerType !== "mouse" || target.closest('[data-slot="drawer-handle"]') !== null;
    if (!sheet || !close || !event.isPrimary || !isAllowed || !isPullable(target, sheet)) return;
    followPull(sheet, event.nativeEvent, close);
  };
  return { ref: setSheet, onPointerDown: pull };
}
