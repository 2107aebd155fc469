import { type RefObject, useLayoutEffect } from "react";

/** What the keyboard reaches next from a row: the row after it, else the one before it. */
function neighbourOf(row: HTMLElement): HTMLElement | undefined {
  const rows = `[data-slot="${row.dataset.slot}"]`;
  for (let box = row.parentElement; box; box = box.parentElement) {
    const all = [...box.querySelectorAll<HTMLElement>(rows)];
    const at = all.indexOf(row);
    if (all.length > 1) return all[at + 1] ?? all[at - 1];
  }
}

/**
 * When a row goes that has the focus, a neighbour takes it: the keyboard would begin anew at the top
 * of the page. Rows are known by their `data-slot`.
 */
export function usePassFocusOn(row: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    let hasFocus = false;
    const note = ({ type, target }: FocusEvent) => {
      // Nobody left a button that was switched off while it works.
      const isSwitchedOff = target instanceof HTMLButtonElement && target.disabled;
      hasFocus = type === "focusin" || isSwitchedOff;
    };
    element.addEventListener("focusin", note);
    element.addEventListener("focusout", note);
    return () => {
      if (!hasFocus) return;
      const neighbour = neighbourOf(element);
      // Not when the whole list goes, nor when something else has the focus by then.
      setTimeout(() => {
        if (document.activeElement !== document.body) return;
        neighbour?.querySelector("button")?.focus();
      });
    };
  }, [row]);
}
