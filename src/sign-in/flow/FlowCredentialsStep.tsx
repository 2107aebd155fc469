/*
 * Collects an address and a password inside a flow that is already running and submits them to it.
 * `credentialsSchema` checks the values first, and only a valid pair reaches `send`. This
 * component neither navigates nor reads the result: a failure comes back as `errorText` or as the
 * error in the `state` it is given.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useForm } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { AuthPageShell, FlowErrorText, FormField, useFlowRequest } from "../frame/entry";
import { credentialsSchema } from "../schemas";
import type { StepProps } from "./step";

/** Asks for address and password where the flow began without them. */
export function FlowCredentialsStep({ state }: StepProps) {
  const translate = useTranslate();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: true });
  const form = useForm({
    resolver: zodResolver(credentialsSchema),
    defaultValues: { email: "", password: "" },
  });
  // `formState` is a proxy that tracks what is read during render. Reading `errors` here is what
  // makes the component render again when they change.
  const { errors } = form.formState;
  const signIn = form.handleSubmit(async (credentials) => {
    // This goes to the existing flow through `submit`, whereas `LoginForm` opens a new one with
    // `start`.
    await send(() => iamClient.flow.submit("submit", credentials));
  });
  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.credentials.subtitle")}
      onSubmit={signIn}
      actions={
        <Button type="submit" size="lg" loading={isBusy}>
          {translate("ulmera.flow.credentials.submit")}
        </Button>
      }
    >
      <FormField
        type="email"
        autoComplete="email"
        placeholder={translate("ulmera.flow.credentials.emailPlaceholder")}
        {...form.register("email")}
        autoFocus
        error={errors.email}
      />
      <FormField
        type="password"
        autoComplete="current-password"
        placeholder={translate("ulmera.flow.credentials.passwordPlaceholder")}
        {...form.register("password")}
        error={errors.password}
      />
      <FlowErrorText text={errorText || state.error?.message} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
