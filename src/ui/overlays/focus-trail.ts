/**
 * Where the keyboard focus has been, newest last; null stands for "nowhere". When an overlay
 * closes, the focus goes back to the newest place that still exists: the row of a menu that opened
 * a dialog is gone by then, the button that opened the menu isn't.
 */
let trail: (Element | null)[] = [];

function visit(place: Element | null): void {
  trail = trail.filter((past) => past !== place && (past === null || past.isConnected));
  trail.push(place);
}

if (typeof document !== "undefined") {
  document.addEventListener("focusin", (event) => visit(event.target as Element));
  document.addEventListener("focusout", (event) => {
    if (event.relatedTarget === null) visit(null);
  });
}

/** Takes the focus out of an overlay that has closed. */
export function returnFocus(closed: Element): void {
  // Whoever has the focus now got it after the overlay: it stays there.
  const active = document.activeElement;
  if (active && active !== document.body && !closed.contains(active)) return;
  const place = trail.findLast(
    (past) => past === null || (past.isConnected && !closed.contains(past)),
  );
  if (place instanceof HTMLElement) place.focus({ preventScroll: true });
}
