import { useEffect, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { useGo } from "../frame/entry";

/** Leads out of the flow and gives it up; the service hears of it when it can. */
export function useAbandon() {
  const go = useGo();
  const isLeaving = useRef(false);
  useEffect(
    () => () => {
      // Not before the screen is gone: a flow page without a flow leads to `/auth` by itself.
      if (isLeaving.current) void iamClient.flow.abandon();
    },
    [],
  );
  return (path: "/auth" | "/register") => {
    isLeaving.current = true;
    go(path, { replace: true });
  };
}

export function BackToLoginButton() {
  const translate = useTranslate();
  const abandon = useAbandon();
  return (
    <Button variant="secondary" size="lg" onClick={() => abandon("/auth")}>
      {translate("ulmera.flow.backToLogin")}
    </Button>
  );
}
