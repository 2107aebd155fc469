import { useSyncExternalStore } from "react";

/** "compact" turns dialogs, menus and popovers into bottom sheets. */
export type WindowSizeClass = "compact" | "medium" | "expanded";

const watch = (query: string) => (typeof matchMedia === "function" ? matchMedia(query) : undefined);
const atLeastMedium = watch("(min-width: 640px)");
const atLeastExpanded = watch("(min-width: 1024px)");

function subscribe(wake: () => void): () => void {
  atLeastMedium?.addEventListener("change", wake);
  atLeastExpanded?.addEventListener("change", wake);
  return () => {
    atLeastMedium?.removeEventListener("change", wake);
    atLeastExpanded?.removeEventListener("change", wake);
  };
}

function windowSizeClass(): WindowSizeClass {
  if (atLeastExpanded?.matches) return "expanded";
  return atLeastMedium?.matches ? "medium" : "compact";
}

/** The size class of the window; draws anew when it changes. */
export function useWindowSizeClass(): WindowSizeClass {
  return useSyncExternalStore(subscribe, windowSizeClass);
}

/** For a moment's decision; what is drawn uses the hook. */
export const isCompactWindow = (): boolean => windowSizeClass() === "compact";
