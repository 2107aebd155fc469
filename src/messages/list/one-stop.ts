import { type RefObject, useEffect } from "react";

/**
 * To the Tab key a list of messages is one stop, however many buttons stand in it: those of the message
 * that the arrow keys have reached follow it. The browser itself looks for the next stop, so all other
 * messages are out of its reach for that moment.
 */
export function useOneStop(list: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const hideOthers = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || event.defaultPrevented) return;
      const rows = [...(list.current?.querySelectorAll<HTMLElement>("[data-mlrow]") ?? [])];
      const others = rows.filter((row) => !row.inert && !row.contains(document.activeElement));
      for (const row of others) row.inert = true;
      const release = () => {
        for (const row of others) row.inert = false;
      };
      // The next key may come before any timer, and mean one of them.
      addEventListener("focusin", release, { once: true });
      // The focus may also leave the page.
      setTimeout(release);
    };
    addEventListener("keydown", hideOthers);
    return () => removeEventListener("keydown", hideOthers);
  }, [list]);
}
