import { useEffect, useState } from "react";
import { type NavigateOptions, useNavigate } from "react-router";
import { authReturnPath, withReturnPath } from "@/identity/auth-urls";
import { useSession } from "@/identity/identity";
import { useValue } from "@/lib/store/hooks";
import { isAppReady } from "@/shell/app-ready";
import { Redirect, useRedirect } from "@/shell/routes/Redirect";
import { useIsHere } from "@/ui/use-is-here";

type AuthPath = "/auth" | "/register" | "/forgot-password" | "/flow" | "/security";

/** The address of another screen of signing in, with the place that the user wants to get to. */
export const authRoute = (path: AuthPath): string => withReturnPath(path, authReturnPath());

/** Moves on to another screen of signing in. A screen that was left meanwhile moves nobody. */
export function useGo() {
  const navigate = useNavigate();
  const isHere = useIsHere();
  return (path: AuthPath, options?: NavigateOptions) => {
    if (isHere()) void navigate(authRoute(path), options);
  };
}

/**
 * Leaves for the first address it was given. Drawn once more while the router is on its way, a
 * screen would read its return path from the new address, which has none.
 */
export function LeaveFor({ to }: { to: string }) {
  const [target] = useState(to);
  return <Redirect to={target} />;
}

/** Where signing in has led to. Back passes its screens again, which must not open a link anew. */
const reached = new Set<string>();

/**
 * Leads signed-in users to where signing in ends: to the link that began it, else to the app. True
 * where the screen has nothing to show them. The one with which they have just signed in stays
 * until the app can take its place.
 */
export function useLeaveSignedIn(): boolean {
  const { isLoading, isAuthenticated } = useSession();
  const isReady = useValue(isAppReady);
  const [wasUsed, setWasUsed] = useState(false);
  const [target, setTarget] = useState<string | null>(null);
  if (!isLoading && !isAuthenticated && !wasUsed) setWasUsed(true);
  const isDue = isAuthenticated && (isReady || !wasUsed);
  // Once: on the way the address is already the next one, and names no link.
  if (isDue && target === null) {
    const link = authReturnPath();
    setTarget(link && (wasUsed || !reached.has(link)) ? link : "/app");
  }
  useEffect(() => {
    if (target) reached.add(target);
  }, [target]);
  useRedirect(isDue ? target : null, { isTurn: wasUsed });
  return isAuthenticated && !wasUsed;
}
