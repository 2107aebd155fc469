/*
 * Shows the registration form unless registration is closed, in which case a notice with a way
 * back takes its place. While the mode is still unknown the form already appears, and its button
 * stays disabled until the configuration is loaded.
 */
import { Link, useLocation } from "react-router";
import { useTranslate } from "@/i18n/i18n";
import { useSession } from "@/identity/identity";
import { useRegistrationMode } from "@/identity/public-config";
import { Button } from "@/ui/controls/Button";
import { AuthLoadingPage } from "../AuthLoadingPage";
import { AuthPageShell, authRoute, useLeaveSignedIn } from "../frame/entry";
import { RegisterForm } from "./RegisterForm";

export function RegisterPage() {
  const translate = useTranslate();
  const session = useSession();
  const { mode } = useRegistrationMode();
  // Another invite link opened in this tab changes only the query.
  const { search } = useLocation();
  const isElsewhere = useLeaveSignedIn();
  if (isElsewhere || session.isLoading) return <AuthLoadingPage />;
  // The form reads the address and the code from the link when it mounts. A new query changes the
  // key and mounts it afresh; without that, the values of the previous link would remain.
  if (mode !== "closed") return <RegisterForm key={search} />;
  return (
    <AuthPageShell
      subtitle={translate("ulmera.auth.register.closedSubtitle")}
      actions={
        <Button asChild variant="secondary" size="lg">
          <Link to={authRoute("/auth")}>{translate("common.actions.back")}</Link>
        </Button>
      }
    />
  );
}
