import { useLayoutEffect, useRef, useState } from "react";
import { type NavigateOptions, useNavigate } from "react-router";
import { authReturnPath, withReturnPath } from "@/identity/auth-urls";
import { Redirect } from "@/shell/routes/Redirect";

type AuthPath = "/auth" | "/register" | "/forgot-password" | "/flow" | "/security";

/** The address of another screen of signing in, with the place that the user wants to get to. */
export const authRoute = (path: AuthPath): string => withReturnPath(path, authReturnPath());

/** Moves on to another screen of signing in. A screen that was left meanwhile moves nobody. */
export function useGo() {
  const navigate = useNavigate();
  const isHere = useRef(false);
  // Set before the screen shows: a press can come at once.
  useLayoutEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  return (path: AuthPath, options?: NavigateOptions) => {
    if (isHere.current) void navigate(authRoute(path), options);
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

/** Where signing in ends: at the link that began it, else in the app. */
export const LeaveSignedIn = () => <LeaveFor to={authReturnPath() ?? "/app"} />;
