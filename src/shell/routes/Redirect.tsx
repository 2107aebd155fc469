import { useEffect } from "react";
import { useLocation, useNavigate } from "react-router";
import { historyLayers } from "@/ui/history/history-layers";

type Options = {
  /** The screen turns into the next one: what both show moves to its new place. */
  isTurn?: boolean;
};

/**
 * Leads elsewhere. A dialog that closes in the same moment navigates too, and of two navigations the
 * later one wins: so this one waits for it. Null leads nowhere.
 */
export function useRedirect(to: string | null, { isTurn = false }: Options = {}): void {
  const navigate = useNavigate();
  const { key } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever goes Back meanwhile is led on from there
  useEffect(() => {
    if (to === null) return;
    let isShown = true;
    historyLayers.afterClosing(() => {
      const viewTransition = isTurn && "startViewTransition" in document;
      if (isShown) void navigate(to, { replace: true, viewTransition });
    });
    return () => {
      isShown = false;
    };
  }, [navigate, to, isTurn, key]);
}

/** Stands where there is nothing to show but another address. */
export function Redirect({ to }: { to: string }) {
  useRedirect(to);
  return null;
}
