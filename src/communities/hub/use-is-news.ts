import { type RefObject, useEffect, useRef } from "react";

let hasBeenSeen = false;

/**
 * Whether what the first page draws now is new to the user: it may come with a movement then. Whoever
 * returns finds the page standing, and only what comes after that moves.
 */
export function useIsNews(): RefObject<boolean> {
  const isNews = useRef(!hasBeenSeen);
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      hasBeenSeen = true;
      isNews.current = true;
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return isNews;
}
