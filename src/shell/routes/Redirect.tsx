import { useEffect } from "react";
import { useLocation, useNavigate, useNavigation } from "react-router";

/**
 * Leads elsewhere, and goes on trying while it is shown: a dialog that closes in the same moment
 * navigates too, and of two navigations at once the later one wins.
 */
export function Redirect({ to }: { to: string }) {
  const navigate = useNavigate();
  const { state } = useNavigation();
  const { key } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another entry means that ours was overtaken
  useEffect(() => {
    if (state === "idle") void navigate(to, { replace: true });
  }, [navigate, to, state, key]);
  return null;
}
