/*
 * Closes a flow that is no longer pending and names its ending in the subtitle. The ending comes
 * from a deletion step finished here, else from the flow's outcome, else from its status. An
 * authorised deletion is only a permission, so this screen offers the requests that use it and
 * passes them the flow token. Once one succeeds, both requests disappear and the link to the
 * settings becomes the main button. Any other ending just offers a way out.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { cancelAccountDeletion, requestAccountDeletion } from "@/identity/account-deletion";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { pendingDeletionIntent } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { useValue } from "@/lib/store/hooks";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell, FlowErrorText } from "../frame/entry";
import { ActionButton } from "./block";
import { SupportMessages } from "./SecuritySupportCase";

type Result = KeyTail<"ulmera.security.completed.">;

/**
 * Holds outcomes and statuses side by side, because the lookup takes whichever is there. A value
 * without an entry ends up as "generic".
 */
const results: Record<string, Result | undefined> = {
  deletion_authorized: "deletionAuthorized",
  activity_confirmed: "activityConfirmed",
  support_rejected: "supportRejected",
  sign_in_approved: "signInApproved",
  device_trusted: "deviceTrusted",
  expired: "expired",
};

type Props = { state: SecurityFlowState; leave: (to?: string) => void };

/** Says how the flow ended, and finishes what it has allowed. */
export function SecurityFlowCompleted({ state, leave }: Props) {
  const translate = useTranslate();
  const { busy, error, run } = useBusyRunner();
  // With null both deletion buttons appear; "cancel" hides the scheduling one and "request" hides
  // the cancelling one.
  const intent = useValue(pendingDeletionIntent);
  const [finished, setFinished] = useState<Result | null>(null);
  const { outcome } = state;
  const isDeletion = outcome === "deletion_authorized";
  // Status "expired" without an outcome gives "expired". An outcome missing from the table goes
  // straight to "generic", since the status is read only when there is no outcome.
  const result = finished ?? results[outcome ?? state.status] ?? "generic";

  // Builds the action for a button. The answer goes back to the runner with its error, and a
  // failed request leaves `finished` null, so the buttons stay for another try.
  const finish = (change: typeof requestAccountDeletion, as: Result) => async () => {
    const answer = await change({ proofToken: state.flow_token });
    if (!answer.error) setFinished(as);
    return answer;
  };
  const openSettings = () => {
    // The intent lives in a shared store and would otherwise still hide a button when a later
    // deletion flow ends here.
    pendingDeletionIntent.set(null);
    // The app takes an address that it knows for what it shows already.
    setSettingsOpen(true, "security");
    leave("/app?settings=security");
  };
  return (
    <AuthPageShell
      title={translate("ulmera.security.title")}
      subtitle={translate(`ulmera.security.completed.${result}`)}
      actions={
        isDeletion ? (
          <Button size="lg" variant={finished ? "default" : "ghost"} onClick={openSettings}>
            {translate("ulmera.security.toSettings")}
          </Button>
        ) : (
          <Button size="lg" onClick={() => leave()}>
            {translate(
              outcome === "sign_in_approved"
                ? "ulmera.security.toLogin"
                : "ulmera.security.continue",
            )}
          </Button>
        )
      }
    >
      {state.case && <SupportMessages case={state.case} />}
      {isDeletion && !finished && (
        <>
          {intent !== "cancel" && (
            <ActionButton
              busy={busy}
              perform={run}
              variant="destructive"
              action={finish(requestAccountDeletion, "deletionScheduled")}
            >
              {translate("ulmera.security.completed.finishDeletion")}
            </ActionButton>
          )}
          {intent !== "request" && (
            <ActionButton
              busy={busy}
              perform={run}
              variant="outline"
              action={finish(cancelAccountDeletion, "deletionCancelled")}
            >
              {translate("ulmera.security.completed.finishCancel")}
            </ActionButton>
          )}
        </>
      )}
      <FlowErrorText text={error} />
    </AuthPageShell>
  );
}
