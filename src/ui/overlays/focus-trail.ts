import { isCoarsePointer } from "@/ui/pointer";

/**
 * Where the keyboard focus has been, newest last; null stands for "nowhere". When an overlay
 * closes, the focus goes back to the newest place that still exists: the row of a menu that opened
 * a dialog is gone by then, the button that opened the menu isn't.
 */
let trail: (Element | null)[] = [];
const maxLength = 50;

function visit(place: Element | null): void {
  const others = trail.filter((past) => past === null || (past !== place && past.isConnected));
  trail = [...others, place].slice(-maxLength);
}

if (typeof document !== "undefined") {
  document.addEventListener("focusin", (event) => visit(event.target as Element));
  document.addEventListener("focusout", (event) => {
    if (event.relatedTarget) return;
    const left = event.target as Element;
    // A button that is off after its press, or a step that is done, says nothing about the page below.
    if (left.closest("[role=dialog], [role=alertdialog]")) return;
    // Some browsers also report the removal of the focused element: that isn't a choice.
    queueMicrotask(() => {
      if (left.isConnected && document.activeElement === document.body) visit(null);
    });
  });
}

/** For where people go on who loaded the page with an overlay open: the last one on the page counts. */
export const goesOnHere = { "data-goes-on-here": "" };

function whereToGoOn(): Element | undefined {
  // A phone's keyboard would come up for nothing.
  if (isCoarsePointer()) return;
  return [...document.querySelectorAll("[data-goes-on-here]")].findLast(
    (place) => !place.closest("[inert]"),
  );
}

/** Takes the focus out of an overlay that has closed. */
export function returnFocus(closed: Element): void {
  // Whoever has the focus now got it after the overlay: it stays there.
  const active = document.activeElement;
  if (active && active !== document.body && !closed.contains(active)) return;
  const place = trail.findLast(
    (past) => past === null || (past.isConnected && !closed.contains(past)),
  );
  const next = place === undefined ? whereToGoOn() : place;
  if (next instanceof HTMLElement) next.focus({ preventScroll: true });
}
