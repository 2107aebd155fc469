import { appConfig } from "@/lib/app-config";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { identifyAnalytics } from "./analytics";
import type { AuthFlowState } from "./flows/auth-flow";
import type { SecurityFlowState } from "./flows/security-flow-state";
import { createIamClient } from "./iam-client";
import type { IamAuthError } from "./iam-error";
import type { SessionRecord } from "./session/session-record";

/** The page's one client of the identity service. */
export const iamClient = createIamClient({
  baseUrl: appConfig.iam.baseUrl,
  clientId: appConfig.iam.clientId,
  environment: appConfig.iam.environment || undefined,
  persistSession: true,
  autoRefresh: true,
  multiTab: true,
});

export const currentSession = new ValueStore<SessionRecord | null>(null);
/** True until the stored session has been looked at. */
export const sessionLoading = new ValueStore(true);

export const authFlowState = new ValueStore<AuthFlowState | null>(null);
export const securityFlowState = new ValueStore<SecurityFlowState | null>(null);
export const securityFlowError = new ValueStore<IamAuthError | null>(null);

/** What the user wanted to do with their account when the service asked for a further proof. */
export const pendingDeletionIntent = new ValueStore<"request" | "cancel" | null>(null);

iamClient.flow.onChange((state) => authFlowState.set(state));
iamClient.security.flow.onChange((state, error) => {
  securityFlowState.set(state);
  securityFlowError.set(error);
});
iamClient.auth.onAuthStateChange((event, session) => {
  currentSession.set(session);
  sessionLoading.set(false);
  if (session) identifyAnalytics(session.user.id);
  if (event !== "INITIAL_SESSION") flushDesktopStorage();
});

/** New tokens must not be lost when the app is killed: the old ones are no longer good. */
function flushDesktopStorage(): void {
  invokeDesktop("flush_storage").catch(() => {
    // The host has reported it; storage is written a little later anyway.
  });
}

export function useSession() {
  const session = useValue(currentSession);
  return {
    session,
    user: session?.user ?? null,
    isAuthenticated: session !== null,
    isLoading: useValue(sessionLoading),
    signOut,
  };
}

const signOut = () => iamClient.auth.signOut();

export const useAuthFlowState = () => useValue(authFlowState);
export const useSecurityFlowState = () => useValue(securityFlowState);
