import { useLocation } from "react-router";
import { inviteCodeFromUrl } from "@/identity/auth-urls";
import { useAuthFlowState, useSession } from "@/identity/identity";
import {
  authFlowResumed,
  securityContinuationPending,
  securityFlowResumed,
} from "@/identity/resume-flows";
import { useValue } from "@/lib/store/hooks";
import { Redirect } from "@/shell/routes/Redirect";
import { AuthLoadingPage } from "@/sign-in/entry";

/** Sends whoever opens the page without an address to where they left off. */
export function StartGate() {
  const { isLoading, isAuthenticated } = useSession();
  const flow = useAuthFlowState();
  const isFlowResumed = useValue(authFlowResumed);
  const isSecurityResumed = useValue(securityFlowResumed);
  const isSecurityContinued = useValue(securityContinuationPending);
  const { search } = useLocation();
  if (isLoading) return <AuthLoadingPage />;
  // Nothing that the service could say about flows changes this: the app opens without a line.
  if (isAuthenticated && !isSecurityContinued) return <Redirect to="/app" />;
  if (!isFlowResumed || !isSecurityResumed) return <AuthLoadingPage />;
  if (isSecurityContinued) return <Redirect to="/security" />;
  if (flow?.status === "pending") return <Redirect to="/flow" />;
  // The form reads the code from the address too.
  return <Redirect to={inviteCodeFromUrl() ? `/register${search}` : "/auth"} />;
}
