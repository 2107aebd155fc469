/*
 * Builds the texts for a code sent by mail or phone and adds a resend link to `CodeStep`. The name
 * of the current step doubles as the action under which the code is submitted.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { useFlowRequest } from "../frame/entry";
import { CodeStep } from "./CodeStep";
import type { StepProps } from "./step";

/** Asks for the code that was sent to an address or a phone. */
export function FlowVerifyStep({ state }: StepProps) {
  const translate = useTranslate();
  // Submitting and resending share this request, so a failed resend shows in the same error line
  // as a refused code. `isResending` is kept apart so that only the link shows its progress.
  const request = useFlowRequest({ canStepUp: true });
  const [isResending, setResending] = useState(false);
  const target = state.contact?.email_masked || state.contact?.phone_masked;
  const hints = [translate("ulmera.flow.verify.spamHint")];
  // The hint about the link goes in front: `verify_email` gives link hint, then spam hint, while
  // other steps give the spam hint alone.
  if (state.step === "verify_email") hints.unshift(translate("ulmera.flow.verify.linkHint"));

  const resend = async () => {
    setResending(true);
    await request.send(() => iamClient.flow.resend());
    setResending(false);
  };
  return (
    <CodeStep
      state={state}
      request={request}
      action={state.step ?? ""}
      subtitle={
        target
          ? translate("ulmera.flow.verify.sentTo", { target })
          : translate("ulmera.flow.verify.fallback")
      }
      footnote={hints.join(" ")}
      submitLabel={translate("ulmera.flow.verify.submit")}
    >
      <Button
        variant="link"
        className="mt-1.5 self-center"
        loading={isResending}
        onClick={() => void resend()}
      >
        {translate(isResending ? "ulmera.flow.verify.sending" : "ulmera.flow.verify.resend")}
      </Button>
    </CodeStep>
  );
}
