import { useEffect } from "react";
import { useNavigate } from "react-router";

const tryAgainMs = 100;
/** The old screen stays in sight until the new one is drawn whole. */
const tryTurnAgainMs = 1500;

type Options = {
  /** The screen turns into the next one: what both show moves to its new place. */
  isTurn?: boolean;
};

/**
 * Leads elsewhere, and goes on trying while the component is shown: a dialog that closes in the same
 * moment navigates too, and of two navigations at once the later one wins. Null leads nowhere.
 */
export function useRedirect(to: string | null, { isTurn = false }: Options = {}): void {
  const navigate = useNavigate();
  useEffect(() => {
    if (to === null) return;
    let isShown = true;
    const lead = async () => {
      while (isShown) {
        const viewTransition = isTurn && "startViewTransition" in document;
        // Another step to the same place would break off a turn that is only slow to be drawn.
        const isTurning = isTurn && location.hash === `#${to}`;
        if (!isTurning) await navigate(to, { replace: true, viewTransition });
        await new Promise((resolve) => setTimeout(resolve, isTurn ? tryTurnAgainMs : tryAgainMs));
      }
    };
    void lead();
    return () => {
      isShown = false;
    };
  }, [navigate, to, isTurn]);
}

/** Stands where there is nothing to show but another address. */
export function Redirect({ to }: { to: string }) {
  useRedirect(to);
  return null;
}
