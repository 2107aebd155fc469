import { useNavigate } from "react-router";
import { useSession } from "@/identity/identity";
import { securityContinuationPending } from "@/identity/resume-flows";
import { authRoute } from "../frame/entry";

/** Leads out of the security screens: into the app, or to signing in. */
export function useLeave() {
  const navigate = useNavigate();
  const { isAuthenticated } = useSession();
  const leave = (to = isAuthenticated ? "/app" : authRoute("/auth")) => {
    securityContinuationPending.set(false);
    void navigate(to, { replace: true });
  };
  return { leave, isAuthenticated };
}
