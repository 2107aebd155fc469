/*
 * Fits `CodeStep` to the second factor: it supplies the request, the texts and the action `mfa`,
 * and leaves the input, the sending and the errors to it.
 */
import { useTranslate } from "@/i18n/i18n";
import { useFlowRequest } from "../frame/entry";
import { CodeStep } from "./CodeStep";
import type { StepProps } from "./step";

/** Asks for a code of the second factor. */
export function FlowMfaStep({ state }: StepProps) {
  const translate = useTranslate();
  const request = useFlowRequest({ canStepUp: true });
  return (
    <CodeStep
      state={state}
      request={request}
      action="mfa"
      subtitle={translate("ulmera.flow.mfa.subtitle")}
      submitLabel={translate("ulmera.flow.mfa.submit")}
    />
  );
}
