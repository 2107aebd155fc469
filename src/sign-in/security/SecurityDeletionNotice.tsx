/*
 * Tells of an account's deletion within a security flow and offers to cancel it where the flow
 * lists that action. The text and the button both come from the flow's state; the result of
 * cancelling goes back to the button that ran it.
 */
import { translate, useTranslate } from "@/i18n/i18n";
import { refreshAccountDeletion } from "@/identity/account-deletion";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { currentSession, iamClient } from "@/identity/identity";
import { formatLongDateTime } from "@/text/dates";
import { ActionButton, type BlockProps } from "./block";

/**
 * A cancelled deletion is told as such even if it has a date; any other without a date is pending.
 */
function textOf({ status, delete_at }: NonNullable<SecurityFlowState["deletion"]>): string {
  if (status === "cancelled") return translate("ulmera.security.deletion.cancelled");
  if (!delete_at) return translate("ulmera.security.deletion.pending");
  const datetime = formatLongDateTime(Date.parse(delete_at));
  return translate("ulmera.security.deletion.scheduled", { datetime });
}

/** Getting back in doesn't keep the account from being deleted. */
export function SecurityDeletionNotice({ state, ...running }: BlockProps) {
  // The plain `translate` in `textOf` doesn't redraw anything; this hook does when the language
  // changes.
  useTranslate();
  const { deletion } = state;
  if (!deletion) return null;
  const { request_id: requestId } = deletion;
  const cancel = async () => {
    // The button needs a request id to be drawn, so the fallback only satisfies the type.
    const result = await iamClient.security.flow.cancelDeletion(requestId ?? "");
    // The app tells of it as well.
    if (!result.error && currentSession.get()) await refreshAccountDeletion();
    return result;
  };
  return (
    <div className="flex flex-col gap-3 rounded-2xl bg-destructive-soft p-4 text-sm inset-ring-1 inset-ring-destructive/50">
      <p>{textOf(deletion)}</p>
      {requestId && state.next_actions.includes("cancel_deletion") && (
        <ActionButton {...running} variant="outline" action={cancel}>
          {translate("ulmera.security.deletion.cancel")}
        </ActionButton>
      )}
    </div>
  );
}
