import { Navigate, useLocation } from "react-router";
import { inviteCodeFromUrl } from "@/identity/auth-urls";
import { useAuthFlowState, useSession } from "@/identity/identity";
import {
  authFlowResumed,
  securityContinuationPending,
  securityFlowResumed,
} from "@/identity/resume-flows";
import { AuthLoadingPage } from "@/identity/screens/entry";
import { useValue } from "@/lib/store/hooks";

/** Sends whoever opens the page without an address to where he left off. */
export function StartGate() {
  const { isLoading, isAuthenticated } = useSession();
  const flow = useAuthFlowState();
  const isFlowResumed = useValue(authFlowResumed);
  const isSecurityResumed = useValue(securityFlowResumed);
  const isSecurityContinued = useValue(securityContinuationPending);
  const { search } = useLocation();
  if (isLoading) return <AuthLoadingPage />;
  // Nothing that the service could say about flows changes this: the app opens without a line.
  if (isAuthenticated && !isSecurityContinued) return <Navigate to="/app" replace />;
  if (!isFlowResumed || !isSecurityResumed) return <AuthLoadingPage />;
  if (isSecurityContinued) return <Navigate to="/security" replace />;
  if (flow?.status === "pending") return <Navigate to="/flow" replace />;
  // The form reads the code from the address too.
  return <Navigate to={inviteCodeFromUrl() ? `/register${search}` : "/auth"} replace />;
}
