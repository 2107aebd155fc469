import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { useGo } from "../frame/navigation";

/** Gives the flow up and leads out of it; the service may hear of it later. */
export function useAbandon() {
  const go = useGo();
  return (path: "/auth" | "/register") => {
    go(path, { replace: true });
    void iamClient.flow.abandon();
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
