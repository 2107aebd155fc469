import { useEffect } from "react";
import { useNavigate } from "react-router";

const tryAgainMs = 100;

/**
 * Leads elsewhere, and goes on trying while it is shown: a dialog that closes in the same moment
 * navigates too, and of two navigations at once the later one wins.
 */
export function Redirect({ to }: { to: string }) {
  const navigate = useNavigate();
  useEffect(() => {
    let isShown = true;
    const lead = async () => {
      while (isShown) {
        await navigate(to, { replace: true });
        await new Promise((resolve) => setTimeout(resolve, tryAgainMs));
      }
    };
    void lead();
    return () => {
      isShown = false;
    };
  }, [navigate, to]);
  return null;
}
