import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";

/**
 * Leads from the settings to the screens of the security flow. The dialog closes when it's no longer on
 * screen: closing it before would be a step of its own in the history, and one would overtake the other.
 */
export function useOpenSecurityFlow(): () => void {
  const navigate = useNavigate();
  const isLeaving = useRef(false);
  useEffect(
    () => () => {
      if (isLeaving.current) setSettingsOpen(false);
    },
    [],
  );
  return () => {
    isLeaving.current = true;
    void navigate("/security");
  };
}
