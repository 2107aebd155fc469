/*
 * Starts a recovery flow for an address and moves on to the flow page, where the remaining steps
 * take place. The address is shared with the other sign-in pages through `typed`: it fills the
 * field at the start and is written back on each change, so it survives a move to login or
 * registration.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useForm } from "react-hook-form";
import { Link } from "react-router";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { authRedirectUrl } from "@/identity/auth-urls";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import {
  AuthPageShell,
  authRoute,
  FlowErrorText,
  FormField,
  useFlowRequest,
  useGo,
} from "../frame/entry";
import { forgotPasswordSchema } from "../schemas";
import { typed, typedEmail, useLastTyped } from "../typed";

export function ForgotPasswordPage() {
  const translate = useTranslate();
  const go = useGo();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  const form = useForm({
    resolver: zodResolver(forgotPasswordSchema),
    defaultValues: { email: typedEmail() },
  });
  // Default values are read only when the form is created. Putting in the remembered address later
  // therefore takes an explicit `setValue`.
  useLastTyped(() => form.setValue("email", typedEmail()));
  // The return address is that of the flow page, and the language goes along with the start
  // request.
  const sendCode = form.handleSubmit(async ({ email }) => {
    const state = await send(() =>
      iamClient.flow.start({
        kind: "recovery",
        email,
        redirectTo: authRedirectUrl(authRoute("/flow")),
        locale: currentLanguage(),
      }),
    );
    // Without a state the start failed, and the page stays with `errorText`. Navigating anyway
    // would open the flow page without a flow, which leads back to `/auth`.
    if (state) go("/flow");
  });
  return (
    <AuthPageShell
      subtitle={translate("ulmera.auth.forgot.subtitle")}
      onSubmit={sendCode}
      actions={
        <>
          <Button type="submit" size="lg" loading={isBusy}>
            {translate("ulmera.auth.forgot.submit")}
          </Button>
          <Button asChild variant="ghost" size="lg">
            <Link to={authRoute("/auth")}>{translate("ulmera.auth.forgot.back")}</Link>
          </Button>
        </>
      }
    >
      <FormField
        type="email"
        autoComplete="email"
        placeholder={translate("ulmera.auth.forgot.emailPlaceholder")}
        {...form.register("email", { onChange: (event) => typed.address.set(event.target.value) })}
        autoFocus
        error={form.formState.errors.email}
      />
      <FlowErrorText text={errorText} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
