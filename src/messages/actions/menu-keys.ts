import type { KeyboardEvent } from "react";

/**
 * The arrow keys of a menu know its entries. From the first one they go on to the quick reactions
 * above it, along them and back.
 */
export function moveInMenu(event: KeyboardEvent<HTMLElement>): void {
  const menu = event.currentTarget;
  const buttons = [...menu.querySelectorAll<HTMLElement>("[data-quick-reactions] button")];
  if (buttons.length === 0) return;
  const entry = menu.querySelector<HTMLElement>("[role^=menuitem]:not([data-quick-reactions] *)");
  const at = buttons.indexOf(event.target as HTMLElement);
  const next = () => {
    if (at < 0) return event.target === entry && event.key === "ArrowUp" ? buttons[0] : undefined;
    if (event.key === "ArrowDown") return entry;
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    return step && buttons.at((at + step) % buttons.length);
  };
  const element = next();
  if (!element) return;
  event.preventDefault();
  element.focus();
}
