/*
 * Picks the screen for the current state of an authentication flow. The state comes from the
 * identity hooks and passes through a series of early returns: still loading, unreachable, nothing
 * to continue, expired. What remains is a pending flow, whose step selects a component from a
 * table, and that component receives the state as its prop.
 */
import { type ComponentType, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { AuthFlowStep } from "@/identity/flows/auth-flow";
import { useAuthFlowState, useSession } from "@/identity/identity";
import { usePublicConfig } from "@/identity/public-config";
import { authFlowResumed } from "@/identity/resume-flows";
import { useValue } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { AuthLoadingPage } from "../AuthLoadingPage";
import {
  AuthPageShell,
  authRoute,
  LeaveFor,
  UnreachablePage,
  useLeaveSignedIn,
} from "../frame/entry";
import { BackToLoginButton, useAbandon } from "./BackToLoginButton";
import { BlockedStep } from "./BlockedStep";
import { FlowConsentsStep } from "./FlowConsentsStep";
import { FlowCredentialsStep } from "./FlowCredentialsStep";
import { FlowMfaStep } from "./FlowMfaStep";
import { FlowRequestAccessStep } from "./FlowRequestAccessStep";
import { FlowSetPasswordStep } from "./FlowSetPasswordStep";
import { FlowVerifyStep } from "./FlowVerifyStep";
import type { StepProps } from "./step";

/**
 * The `Record` type demands an entry for each `AuthFlowStep`, so a step added to that type won't
 * compile until it has a screen here.
 */
const stepScreens: Record<AuthFlowStep, ComponentType<StepProps>> = {
  verify_email: FlowVerifyStep,
  verify_phone: FlowVerifyStep,
  mfa_required: FlowMfaStep,
  step_up: FlowMfaStep,
  set_password: FlowSetPasswordStep,
  accept_consents: FlowConsentsStep,
  request_access: FlowRequestAccessStep,
  awaiting_approval: AwaitingApproval,
  blocked: BlockedStep,
  collect_credentials: FlowCredentialsStep,
};

/** Shows the step at which the sign-in, sign-up or recovery stands. */
export function AuthFlowPage() {
  const { isAuthenticated } = useSession();
  const isResumed = useValue(authFlowResumed);
  const current = useAuthFlowState();
  const { config, isLoading } = usePublicConfig();
  // The flow ends with its last step, which stays until the app takes its place.
  const [lastPending, setLastPending] = useState(current);
  // Setting state while rendering makes React render again at once. The comparison ends that: the
  // second time `current` is already `lastPending`.
  if (current?.status === "pending" && current !== lastPending) setLastPending(current);
  // Once the user is signed in, the last pending state stands in for the current one, so the final
  // step stays on screen instead of giving way to the redirect below.
  const state = isAuthenticated ? lastPending : current;
  const isElsewhere = useLeaveSignedIn();
  // Before the flow has been resumed, a missing state doesn't yet mean that there is no flow.
  if (isElsewhere || !isResumed) return <AuthLoadingPage />;
  if (!state || state.status === "completed") {
    // Without a service nobody knows whether there is a flow: it may go on once there is one.
    if (!state && isLoading) return <AuthLoadingPage />;
    if (!state && !config) return <UnreachablePage />;
    // Reached with a completed flow, or with none although the configuration has arrived.
    return <LeaveFor to={authRoute("/auth")} />;
  }
  if (state.status !== "pending") return <ExpiredFlow />;
  // The service may have steps that this page doesn't know yet.
  const Screen: ComponentType<StepProps> | undefined = state.step && stepScreens[state.step];
  // The key mounts a new screen for each step. `verify_email` and `verify_phone` share a
  // component, and without it what was typed for one could remain for the other.
  return Screen ? <Screen key={state.step} state={state} /> : <AuthLoadingPage />;
}

/**
 * Stands for every status other than pending and completed.
 */
function ExpiredFlow() {
  const translate = useTranslate();
  const abandon = useAbandon();
  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.expired.subtitle")}
      actions={
        <Button size="lg" onClick={() => abandon("/auth")}>
          {translate("ulmera.flow.expired.restart")}
        </Button>
      }
    />
  );
}

/**
 * Needs nothing from the state, so it ignores the props. Being a function declaration, it is
 * hoisted and can be used in the table above.
 */
function AwaitingApproval() {
  const translate = useTranslate();
  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.awaiting.subtitle")}
      actions={<BackToLoginButton />}
    />
  );
}
