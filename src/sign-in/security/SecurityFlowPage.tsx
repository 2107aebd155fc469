/*
 * Chooses the screen for the current security flow and lays out the step that is pending. The page
 * waits for the resume to end, then shows the idle screen without a flow, the closing screen for a
 * flow that isn't pending, or the step itself. Within a step, the step's name and the actions
 * listed by the service decide together which blocks appear. One runner is shared by the blocks of
 * a screen, so a running action holds back the others and errors come out in one place.
 */
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { identityErrorText } from "@/identity/error-text";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { iamClient, securityFlowError, useSecurityFlowState } from "@/identity/identity";
import { securityFlowResumed } from "@/identity/resume-flows";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { useValue } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { AuthLoadingPage } from "../AuthLoadingPage";
import { AuthPageShell, FlowErrorText } from "../frame/entry";
import { ActionButton, Hint } from "./block";
import { SecurityCodeStep } from "./SecurityCodeStep";
import { SecurityDeletionNotice } from "./SecurityDeletionNotice";
import { SecurityFlowCompleted } from "./SecurityFlowCompleted";
import { SecurityIncidentCard } from "./SecurityIncidentCard";
import { SecurityMfaStep } from "./SecurityMfaStep";
import { SecurityRestoreStep } from "./SecurityRestoreStep";
import { SecurityReviewStep } from "./SecurityReviewStep";
import { SecuritySupportCase } from "./SecuritySupportCase";
import { SecuritySupportRequestForm } from "./SecuritySupportRequestForm";
import { useLeave } from "./use-leave";

/** Shows where the account's security flow stands; the service decides what may be done there. */
export function SecurityFlowPage() {
  // All three hooks run before the first return, as React needs the same hooks in the same order
  // on each render.
  const isResumed = useValue(securityFlowResumed);
  const state = useSecurityFlowState();
  const { leave, isAuthenticated } = useLeave();
  // Has to come before the check for a missing state: until the resume is over, no state doesn't
  // yet mean no flow, and the idle screen would show too early.
  if (!isResumed) return <AuthLoadingPage />;
  if (!state) return <NoFlow leave={leave} isAuthenticated={isAuthenticated} />;
  // Past this line the state is pending, which is what FlowStep relies on.
  if (state.status !== "pending") return <SecurityFlowCompleted state={state} leave={leave} />;
  return <FlowStep state={state} leave={leave} />;
}

/** Runs actions; the error is the last one of the flow when the screen itself has none. */
function useFlowRunner() {
  // Takes the plain error out of the runner so that callers get only the combined text.
  const { error, ...runner } = useBusyRunner();
  const flowError = useValue(securityFlowError);
  // The runner's own error wins. An empty one falls through to the stored flow error, and without
  // either the text is "".
  return { ...runner, errorText: error || (flowError ? identityErrorText(flowError) : "") };
}

/** Where to; without it, out of the security screens. */
type LeaveProps = { leave: (to?: string) => void };

/**
 * Lets someone without a flow start a recovery. The support form gets no `pendingSupport` here, so
 * it starts folded and begins a flow of its own.
 */
function NoFlow({ leave, isAuthenticated }: LeaveProps & { isAuthenticated: boolean }) {
  const translate = useTranslate();
  const { busy, run, errorText } = useFlowRunner();
  return (
    <AuthPageShell
      title={translate("ulmera.security.title")}
      subtitle={translate("ulmera.security.idle.subtitle")}
      actions={
        <Button size="lg" onClick={() => leave()}>
          {translate(isAuthenticated ? "ulmera.security.toApp" : "ulmera.security.toLogin")}
        </Button>
      }
    >
      <FlowErrorText text={errorText} isRetrying={busy} />
      <SecuritySupportRequestForm busy={busy} perform={run} />
    </AuthPageShell>
  );
}

/**
 * Deletion is checked first because it comes with the step "review", whose subtitle would ask
 * about an event instead. The default covers the steps that have no case of their own, such as
 * "verify_contact" and "support_required".
 */
function subtitleOf({ step, next_actions }: SecurityFlowState): KeyTail<"ulmera.security.steps."> {
  if (next_actions.includes("authorize_deletion")) return "authorizeDeletion";
  switch (step) {
    case "review":
      return "review";
    case "restore_access":
      return "restoreAccess";
    case "awaiting_support":
      return "awaitingSupport";
    case "verify_mfa":
      return "verifyMfa";
    default:
      return "verify";
  }
}

function FlowStep({ state, leave }: LeaveProps & { state: SecurityFlowState }) {
  const translate = useTranslate();
  const { busy, run, errorText } = useFlowRunner();
  const { flow } = iamClient.security;
  const { step, incident, next_actions: actions } = state;
  // `running` goes to plain buttons and forms; `block` adds the state for parts that read the flow
  // themselves.
  const running = { busy, perform: run };
  const block = { state, ...running };
  // Trusting a device and authorising a deletion also arrive as step "review". These two flags
  // keep the review block, with its question about an event, off the screen in those cases.
  const isTrust = actions.includes("trust_device");
  const isDeletion = actions.includes("authorize_deletion");
  // Waits for the service before leaving, and hands the result on because the runner expects one
  // with an `error`.
  const abandon = async () => {
    const result = await flow.abandon();
    leave();
    return result;
  };
  // The blocks aren't exclusive, so several can show at once. Step "review" with
  // "authorize_deletion" and "abandon" gives the confirming button and the closing one, but no
  // review block.
  return (
    <AuthPageShell
      title={translate("ulmera.security.title")}
      subtitle={translate(`ulmera.security.steps.${subtitleOf(state)}`)}
      actions={
        actions.includes("abandon") && (
          <ActionButton {...running} variant="ghost" action={abandon}>
            {translate("ulmera.security.abandon")}
          </ActionButton>
        )
      }
    >
      <div className="flex flex-col gap-5">
        <FlowErrorText text={errorText} isRetrying={busy} />
        {incident && <SecurityIncidentCard incident={incident} />}
        {(step === "verify_contact" || step === "verify_identity") && (
          <SecurityCodeStep {...block} />
        )}
        {step === "verify_mfa" && <SecurityMfaStep {...block} />}
        {step === "review" && !isTrust && !isDeletion && <SecurityReviewStep {...block} />}
        {isDeletion && (
          <ActionButton
            {...running}
            variant="destructive"
            action={() => flow.submit("authorize_deletion")}
          >
            {translate("ulmera.security.actions.authorizeDeletion")}
          </ActionButton>
        )}
        {isTrust && (
          <>
            <Hint>{translate("ulmera.security.trust.hint")}</Hint>
            <ActionButton {...running} action={() => flow.submit("trust_device")}>
              {translate("ulmera.security.actions.trustDevice")}
            </ActionButton>
          </>
        )}
        {step === "restore_access" && <SecurityRestoreStep {...block} />}
        <SecurityDeletionNotice {...block} />
        <SecuritySupportCase {...block} />
        {(step === "support_required" || actions.includes("request_support")) && (
          <SecuritySupportRequestForm {...running} pendingSupport />
        )}
      </div>
    </AuthPageShell>
  );
}
