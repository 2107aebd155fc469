/*
 * Decides what stands at the login address: a loading page, a notice that the service is
 * unreachable or offers no usable method, or the form.
 */
import { useTranslate } from "@/i18n/i18n";
import { useSession } from "@/identity/identity";
import { usePublicConfig } from "@/identity/public-config";
import { AuthLoadingPage } from "../AuthLoadingPage";
import { AuthPageShell, UnreachablePage, useLeaveSignedIn } from "../frame/entry";
import { LoginForm } from "./LoginForm";
import { proofMethods } from "./sign-in-methods";

export function LoginPage() {
  const translate = useTranslate();
  const session = useSession();
  const { config, isLoading } = usePublicConfig();
  const isElsewhere = useLeaveSignedIn();
  // Loading is tested before the missing configuration; the other way round, each first load could
  // flash the unreachable page.
  if (isElsewhere || session.isLoading || isLoading) return <AuthLoadingPage />;
  if (!config) return <UnreachablePage />;
  const enabled = config.methods ?? [];
  // This guarantees `LoginForm` a first method to preselect.
  if (proofMethods(enabled).length === 0) {
    return <AuthPageShell subtitle={translate("ulmera.auth.login.unavailable")} />;
  }
  return <LoginForm enabled={enabled} registration={config.registration?.mode} />;
}
