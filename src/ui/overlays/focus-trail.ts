import { isCoarsePointer } from "@/ui/pointer";
import { isTextField, isWritingIn, wasPointerUsed } from "./last-act";

/** A parent on the way up from a place, and what stood there beside the child that leads to it. */
type Step = {
  readonly parent: HTMLElement;
  readonly child: Element;
  readonly next: Element | null;
  readonly previous: Element | null;
};

type Place = {
  readonly element: HTMLElement;
  readonly way: readonly Step[];
  /** The focus went from here to nowhere, as after a click beside everything. */
  readonly isLeft?: boolean;
};

/**
 * Where the keyboard focus has been, newest last. When an overlay or a part of the page goes, the focus
 * goes back to the newest place that still exists: the row of a menu that opened a dialog is gone by
 * then, the button that opened the menu isn't.
 */
let trail: readonly Place[] = [];
const maxLength = 50;

function wayUpFrom(element: Element): Step[] {
  const way: Step[] = [];
  let child = element;
  // What lies beside each other in the body are overlays: none follows another.
  while (child.parentElement && child.parentElement !== document.body) {
    const parent = child.parentElement;
    way.push({
      parent,
      child,
      next: child.nextElementSibling,
      previous: child.previousElementSibling,
    });
    child = parent;
  }
  return way;
}

const placeAt = (element: HTMLElement): Place => ({ element, way: wayUpFrom(element) });

const controls = "button, a[href], input, textarea, select, [tabindex='0']";

/**
 * The first control of a row beside another one, if it is of the same kind. Whoever wrote in a field
 * writes on in the next; who pressed the button beside it doesn't begin to.
 */
function controlIn(row: Element | null, { child }: Step, last: Element): HTMLElement | undefined {
  const isAlike = row?.tagName === child.tagName && row.className === child.className;
  if (!isAlike || !row.isConnected || row.closest("[inert]")) return;
  return [row as HTMLElement, ...row.querySelectorAll<HTMLElement>(controls)].find(
    (control) => control.matches(controls) && (begins(last) || !begins(control)),
  );
}

/**
 * A control that stands now where another one went, as a field gives way to the button that opened it. A
 * whole page that follows another begins anew.
 */
function controlInPlaceOf({ parent, child, next, previous }: Step): HTMLElement | null {
  const now = previous ? previous.nextElementSibling : parent.firstElementChild;
  const isInPlace = now?.parentElement === parent && now.nextElementSibling === next;
  if (child.isConnected || !isInPlace || now === next) return null;
  if (child.querySelectorAll(controls).length > 1) return null;
  const control = now.matches(controls) ? (now as HTMLElement) : now.querySelector(controls);
  return control instanceof HTMLElement && !begins(control) ? control : null;
}

/**
 * The place itself, or what took its place, or the row beside it if it went out of a list, or the message
 * that it was in.
 */
function stillThere(place: Place): Place | undefined {
  if (place.element.isConnected) return place;
  for (const step of place.way) {
    if (!step.parent.isConnected) continue;
    if (place.isLeft) return { ...placeAt(step.parent), isLeft: true };
    const heir =
      controlInPlaceOf(step) ??
      controlIn(step.next, step, place.element) ??
      controlIn(step.previous, step, place.element);
    if (heir) return placeAt(heir);
    if (step.parent.matches("article")) return placeAt(step.parent);
  }
}

/** Also of what has gone out of it meanwhile. */
const isIn = (part: Element, { element, way }: Place): boolean =>
  part.contains(element) || way.some(({ parent }) => parent === part);

/**
 * The places that are left, without those in a part that goes. Whoever went on from a field to what is
 * gone by now doesn't write in it any more.
 */
function placesOutside(part?: Element): Place[] {
  const places: Place[] = [];
  let hasGoneOn = false;
  for (const past of trail.toReversed()) {
    if (part && isIn(part, past)) continue;
    const place = stillThere(past);
    if (!place) hasGoneOn = true;
    else if (place.isLeft || !(hasGoneOn && begins(place.element))) places.unshift(place);
  }
  return places;
}

function visit(place: Place): void {
  const others = placesOutside().filter((past) => past.element !== place.element);
  trail = [...others, place].slice(-maxLength);
}

function go({ element }: Place): void {
  // A message takes the focus only from scripts.
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}

/** Sees what has the focus go out of the page, with whatever it stands in, or be off for a while. */
const loss =
  typeof MutationObserver === "undefined" ? undefined : new MutationObserver(goOnAfterLoss);

function watch(element: HTMLElement): void {
  loss?.disconnect();
  loss?.observe(element, { attributeFilter: ["disabled"] });
  for (let box = element.parentElement; box; box = box.parentElement) {
    loss?.observe(box, { childList: true });
  }
}

/**
 * In a list the row beside it takes the focus at once: a dialog around it would take it itself. Else
 * the focus goes back, unless whatever comes in its place wants it.
 */
function goOnAfterLoss(changes: readonly MutationRecord[]): void {
  const last = trail.at(-1);
  if (!last || last.isLeft || document.activeElement !== document.body) return;
  if (isWritingIn(last.element) && !last.element.isConnected) return;
  // A button that was off while it worked has the focus again.
  if (last.element.isConnected) {
    const wasOff = changes.some(({ type }) => type === "attributes");
    if (wasOff && !last.element.matches(":disabled")) go(last);
    return;
  }
  loss?.disconnect();
  const heir = (wasPointerUsed() && fieldBefore()) || stillThere(last);
  if (heir) {
    go(heir);
    return;
  }
  requestAnimationFrame(() =>
    setTimeout(() => {
      // What had the focus since then has been lost for a reason of its own.
      if (document.activeElement === document.body && trail.at(-1) === last) goBack();
    }),
  );
}

/**
 * Whoever clicks something away while they write goes on writing. A space would press what is beside it:
 * the cross of the next file.
 */
function fieldBefore(): Place | undefined {
  const before = trail.at(-2);
  if (!before || before.isLeft || !before.element.isConnected) return;
  const { element } = before;
  const isFree = isTextField(element) && !element.closest("[inert]") && !begins(element);
  return isFree ? before : undefined;
}

if (typeof document !== "undefined") {
  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    visit(placeAt(target));
    watch(target);
  });
  document.addEventListener("focusout", (event) => {
    const left = event.target;
    if (event.relatedTarget || !(left instanceof HTMLElement)) return;
    // Some browsers also report that the element has gone or is off: that isn't a choice.
    queueMicrotask(() => {
      if (!left.isConnected || left.matches(":disabled")) return;
      if (document.activeElement !== document.body) return;
      visit({ ...placeAt(left), isLeft: true });
    });
  });
}

/** For where people go on who loaded the page with an overlay open: the last one on the page counts. */
export const goesOnHere = { "data-goes-on-here": "" };

/** In a part that is off, or behind a dialog that is open: what is typed there would change it unseen. */
const isOutOfReach = (element: Element): boolean =>
  element.closest("[inert], [aria-hidden=true]") !== null;

const lastWithinReach = (selector: string): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>(selector)].findLast((place) => !isOutOfReach(place));

function whereToGoOn(): HTMLElement | undefined {
  // A phone's keyboard would come up for nothing.
  const field = isCoarsePointer() ? undefined : lastWithinReach("[data-goes-on-here]");
  return field ?? lastWithinReach("[role$=dialog][data-state=open]");
}

/** Takes the focus out of an overlay that has closed. */
export function returnFocus(closed: Element): void {
  // Whoever has the focus now got it after the overlay: it stays there.
  const active = document.activeElement;
  if (active && active !== document.body && !closed.contains(active)) return;
  const place = placesOutside(closed).findLast(({ element }) => !isOutOfReach(element));
  if (place?.isLeft) return;
  const next = place?.element ?? whereToGoOn();
  next?.focus({ preventScroll: true });
}

/** Nobody who didn't ask for it begins to search, or sees a phone's keyboard come up. */
const begins = (element: Element): boolean =>
  element.matches("[type=search]") ||
  (isCoarsePointer() && element.matches("input, textarea, [contenteditable]"));

/** Back to the newest place outside of a part that goes. */
function goBack(leaving?: Element): void {
  const place = placesOutside(leaving).findLast(
    ({ element, isLeft }) => isLeft || !(element.closest("[inert]") || begins(element)),
  );
  if (place && !place.isLeft) go(place);
}

/** A part of the page begins to go: nobody reaches it any more, and who was in it goes back. */
export function leavePart(part: HTMLElement): void {
  const active = document.activeElement;
  if (part.contains(active) && !isWritingIn(active)) goBack(part);
  part.inert = true;
}
