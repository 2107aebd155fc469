/*
 * Holds the form shared by the steps that ask for a code: it checks the input against `codeSchema`
 * and sends it under the given `action`. The request belongs to the parent, which may send other
 * things through it, as `FlowVerifyStep` does to resend. That is why the submit button follows the
 * form's own submission and `isDone`, while the error line follows `isBusy`.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import type { ReactNode } from "react";
import { useController, useForm } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import type { AuthFlowState } from "@/identity/flows/auth-flow";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell, FlowErrorText, type FlowRequest, OtpCodeInput } from "../frame/entry";
import { codeSchema } from "../schemas";
import { BackToLoginButton } from "./BackToLoginButton";

type Props = {
  state: AuthFlowState;
  request: FlowRequest;
  /** What the service calls the sending of this code. */
  action: string;
  subtitle: string;
  footnote?: string;
  submitLabel: string;
  /** Stands below the code. */
  children?: ReactNode;
};

/** A step that asks for a code of six characters. */
export function CodeStep({ state, request, action, submitLabel, children, ...shell }: Props) {
  const translate = useTranslate();
  const { send, isBusy, isDone, errorText } = request;
  const form = useForm({ resolver: zodResolver(codeSchema), defaultValues: { code: "" } });
  const { field, fieldState } = useController({ control: form.control, name: "code" });
  const confirm = form.handleSubmit(async ({ code }) => {
    // No result and a state that carries an error are treated alike: in both cases the user stays
    // here and gets the field back with its content selected.
    const next = await send(() => iamClient.flow.submit(action, { code }));
    // Refused: typing replaces the code, and a single digit can still be mended.
    if (!next || next.error) form.setFocus("code", { shouldSelect: true });
  });
  // The schema's messages are translation keys, which the form's types know only as strings.
  const complaint = fieldState.error?.message as TextKey | undefined;
  // The nearest cause wins: first the form's own complaint, then the failure of the last request,
  // then the error that came with the flow state.
  const problem = (complaint && translate(complaint)) || errorText || state.error?.message;
  return (
    <AuthPageShell
      {...shell}
      onSubmit={confirm}
      actions={
        <>
          <Button type="submit" size="lg" loading={form.formState.isSubmitting || isDone}>
            {submitLabel}
          </Button>
          <BackToLoginButton />
        </>
      }
    >
      <OtpCodeInput {...field} autoFocus isInvalid={fieldState.invalid || Boolean(state.error)} />
      <FlowErrorText text={problem} isRetrying={isBusy} />
      {children}
    </AuthPageShell>
  );
}
