import type { KeyboardEvent } from "react";
import type { ListPlace } from "./place";

const message = "[data-middle-message-id]";

/**
 * The arrow keys lead from one message to the next, and Enter opens the menu of the one that they
 * have reached. Inside a message that is higher than the view they scroll.
 */
export function moveByKey(event: KeyboardEvent<HTMLElement>, place: ListPlace): void {
  const { currentTarget: list, key } = event;
  const target = event.target as HTMLElement;
  const reached = target.matches(message) ? target : null;
  const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
  if ((target !== list && !reached) || hasModifier) return;
  if (key === "Enter" && reached) {
    event.preventDefault();
    askForMenu(reached);
    return;
  }
  const step = { ArrowUp: -1, ArrowDown: 1 }[key];
  if (!step) return;

  const { top: topInset, bottom: bottomInset } = place.view;
  const box = list.getBoundingClientRect();
  const [viewTop, viewBottom] = [box.top + topInset, box.bottom - bottomInset];
  const all = [...list.querySelectorAll<HTMLElement>(message)];
  const isInView = (element: HTMLElement) => {
    const { top, bottom } = element.getBoundingClientRect();
    return top < viewBottom && bottom > viewTop;
  };
  // Whoever scrolled on begins anew with what they see.
  const from = reached && isInView(reached) ? reached : null;
  const { top = viewTop, bottom = viewBottom } = from?.getBoundingClientRect() ?? {};
  const goesOn = step < 0 ? top < viewTop - 1 : bottom > viewBottom + 1;
  const next = from ? all[all.indexOf(from) + step] : all.findLast(isInView);
  if (goesOn || !next) return;
  event.preventDefault();
  next.tabIndex = -1;
  next.focus({ preventScroll: true });
  const { top: nextTop, bottom: nextBottom } = next.getBoundingClientRect();
  const [above, below] = [nextTop - viewTop, nextBottom - viewBottom];
  const isHigh = nextBottom - nextTop > viewBottom - viewTop;
  // Of a message that doesn't fit the end that comes first.
  if (isHigh) list.scrollTop += step < 0 ? below : above;
  else if (above < 0) list.scrollTop += above;
  else if (below > 0) list.scrollTop += below;
}

/** As the key for menus does, which not every keyboard has. */
function askForMenu(reached: HTMLElement): void {
  const body = reached.querySelector(".message-body > *") ?? reached;
  const { left, top, width, height } = body.getBoundingClientRect();
  const place = { clientX: left + Math.min(width, 40), clientY: top + Math.min(height, 30) };
  body.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true, ...place }));
}
