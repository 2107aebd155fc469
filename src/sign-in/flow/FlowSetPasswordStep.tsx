/*
 * Asks for a new password twice and stores it through the flow's own `setPassword` call rather
 * than through `submit`. `setPasswordSchema` has to pass before anything is sent, and its
 * complaints appear at the field they concern. Errors from the request come before the one in the
 * flow state. The hidden user name is not registered with the form, so it never becomes part of
 * the submitted values.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useForm } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell, FlowErrorText, FormField, useFlowRequest } from "../frame/entry";
import { setPasswordSchema } from "../schemas";
import { typedEmail } from "../typed";
import { BackToLoginButton } from "./BackToLoginButton";
import type { StepProps } from "./step";

export function FlowSetPasswordStep({ state }: StepProps) {
  const translate = useTranslate();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  const form = useForm({
    resolver: zodResolver(setPasswordSchema),
    defaultValues: { password: "", confirmPassword: "" },
  });
  const { errors } = form.formState;
  // Only `password` goes out. `confirmPassword` exists for the schema and ends with the form, so
  // any rule about the two fields has to live in the schema: nothing here compares them.
  const save = form.handleSubmit(async ({ password }) => {
    await send(() => iamClient.flow.setPassword(password));
  });
  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.setPassword.subtitle")}
      onSubmit={save}
      actions={
        <>
          <Button type="submit" size="lg" loading={isBusy}>
            {translate("common.actions.save")}
          </Button>
          <BackToLoginButton />
        </>
      }
    >
      {/* Tells password managers whose password they save. */}
      <input
        type="text"
        name="username"
        autoComplete="username"
        value={typedEmail()}
        readOnly
        hidden
      />
      <FormField
        type="password"
        autoComplete="new-password"
        placeholder={translate("ulmera.flow.setPassword.newPlaceholder")}
        {...form.register("password")}
        autoFocus
        error={errors.password}
      />
      <FormField
        type="password"
        autoComplete="new-password"
        placeholder={translate("ulmera.flow.setPassword.confirmPlaceholder")}
        {...form.register("confirmPassword")}
        error={errors.confirmPassword}
      />
      <FlowErrorText text={errorText || state.error?.message} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
