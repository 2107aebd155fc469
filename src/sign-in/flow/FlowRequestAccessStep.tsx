/*
 * Lets someone ask for access, with a reason if they wish, and sends this to the running flow. The
 * form has no schema, so an empty field is accepted and the button is never disabled for lack of
 * input. The way back gives up the flow through `BackToLoginButton`.
 */
import { useForm } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { Textarea } from "@/ui/controls/Textarea";
import { AuthPageShell, FlowErrorText, useFlowRequest } from "../frame/entry";
import { BackToLoginButton } from "./BackToLoginButton";
import type { StepProps } from "./step";

export function FlowRequestAccessStep({ state }: StepProps) {
  const translate = useTranslate();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  const form = useForm({ defaultValues: { reason: "" } });
  const placeholder = translate("ulmera.flow.requestAccess.reasonPlaceholder");
  const request = form.handleSubmit(async ({ reason }) => {
    // An empty reason is left out altogether: "" sends `{}`, while "New colleague" sends `{
    // reason: "New colleague" }`. Nothing is trimmed, so a single blank still counts as a reason.
    await send(() => iamClient.flow.submit("request_access", reason ? { reason } : {}));
  });
  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.requestAccess.subtitle")}
      onSubmit={request}
      actions={
        <>
          <Button type="submit" size="lg" loading={isBusy}>
            {translate("ulmera.flow.requestAccess.submit")}
          </Button>
          <BackToLoginButton />
        </>
      }
    >
      <Textarea
        {...form.register("reason")}
        autoFocus
        placeholder={placeholder}
        aria-label={placeholder}
        size="lg"
        className="max-h-60"
      />
      <FlowErrorText text={errorText || state.error?.message} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
