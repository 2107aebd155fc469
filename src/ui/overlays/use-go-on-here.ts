import { type RefObject, useLayoutEffect } from "react";

/**
 * For a part of the page that a button has just opened: the keyboard goes on there, wherever it stands.
 * `opener` tells such a button from whatever else may have the focus then.
 */
export function useGoOnHere(part: RefObject<HTMLElement | null>, opener = "button"): void {
  // Before the next key.
  useLayoutEffect(() => {
    if (document.activeElement?.matches(opener)) part.current?.focus({ preventScroll: true });
  }, [part, opener]);
}
