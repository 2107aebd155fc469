/*
 * Turns the error code in the flow state into an explanation and a way out. A code from the table
 * gets its own translated text and, where an invite code can help, a button to registration. For
 * other codes the service's own message is shown, or a general text when that is empty. Both
 * buttons leave through `useAbandon`, so the flow is given up once this screen is gone.
 */
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell } from "../frame/entry";
import { BackToLoginButton, useAbandon } from "./BackToLoginButton";
import type { StepProps } from "./step";

type Reason = { text: KeyTail<"ulmera.flow.blocked.">; canEnterCode: boolean };

const reasons: Record<string, Reason | undefined> = {
  registration_closed: { text: "registrationClosed", canEnterCode: false },
  invite_required: { text: "inviteRequired", canEnterCode: true },
  invite_invalid: { text: "inviteInvalid", canEnterCode: true },
};

/** Says why the service lets nobody further here. */
export function BlockedStep({ state }: StepProps) {
  const translate = useTranslate();
  const abandon = useAbandon();
  const { code = "", message } = state.error ?? {};
  // A state without an error looks up the empty string, finds no entry and so ends at the general
  // text.
  const reason = reasons[code];
  const text = reason && translate(`ulmera.flow.blocked.${reason.text}`);
  return (
    <AuthPageShell
      subtitle={text ?? (message || translate("ulmera.flow.blocked.fallback"))}
      actions={
        <>
          {reason?.canEnterCode && (
            <Button size="lg" onClick={() => abandon("/register")}>
              {translate("ulmera.flow.blocked.enterCode")}
            </Button>
          )}
          <BackToLoginButton />
        </>
      }
    />
  );
}
