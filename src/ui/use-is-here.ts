import { useLayoutEffect, useRef } from "react";

/** Tells after a wait whether the component is still on screen: else nobody asks for its next step. */
export function useIsHere(): () => boolean {
  const isHere = useRef(false);
  // Set before it shows: a press can come at once.
  useLayoutEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  return () => isHere.current;
}
