/*
 * Changes the password through a form with the current password, the new one and a confirmation.
 * The schema checks all three fields, but only the first two are sent. A success empties the form
 * and shows a line; a failure leaves the input as typed, with the error below.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useState } from "react";
import { useForm } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { iamClient, useSession } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { PasswordInput } from "@/ui/controls/PasswordInput";
import { ErrorLine, SecuritySection, SuccessLine } from "./SecuritySection";
import { changePasswordSchema } from "./schemas";

const texts = "ulmera.settings.security.changePassword.";
/**
 * These are the values that form.reset() goes back to, and the keys are also the only names that
 * field accepts.
 */
const empty = { currentPassword: "", newPassword: "", confirm: "" };

export function ChangePasswordSection() {
  const translate = useTranslate();
  const { user } = useSession();
  const { busy, error, run } = useBusyRunner();
  const [isDone, setDone] = useState(false);
  const form = useForm({ resolver: zodResolver(changePasswordSchema), defaultValues: empty });
  const save = form.handleSubmit(async ({ currentPassword, newPassword }) => {
    // Cleared before the request, so that an earlier success can't stand beside the error of this
    // try.
    setDone(false);
    const update = () => iamClient.auth.updatePassword({ currentPassword, newPassword });
    // Leaving here on a failure keeps the fields filled, so the user can correct one instead of
    // typing all three again.
    if (!(await run(update))) return;
    form.reset();
    setDone(true);
  });

  // Called as a plain function and not used as a component: a component defined in here would be a
  // new type with each render, and React would remount the input and lose the focus. The label has
  // its own parameter because it can differ from the name, as "confirm" does with
  // "confirmPassword".
  const field = (name: keyof typeof empty, label: KeyTail<typeof texts>, autoComplete: string) => (
    <Field invalid={form.formState.errors[name] !== undefined}>
      <FieldLabel>{translate(`${texts}${label}`)}</FieldLabel>
      <PasswordInput autoComplete={autoComplete} {...form.register(name)} />
      <FieldError errors={[form.formState.errors[name]]} />
    </Field>
  );
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
    >
      <Form noValidate onSubmit={save} className="flex flex-col items-start gap-4">
        {/* Tells password managers whose password they save. */}
        <input
          type="text"
          name="username"
          autoComplete="username"
          value={String(user?.email ?? "")}
          readOnly
          hidden
        />
        {field("currentPassword", "currentPassword", "current-password")}
        <div className="grid w-full gap-4 sm:grid-cols-2">
          {field("newPassword", "newPassword", "new-password")}
          {field("confirm", "confirmPassword", "new-password")}
        </div>
        <Button type="submit" disabled={busy}>
          {translate(busy ? `${texts}savingLabel` : `${texts}submit`)}
        </Button>
        {isDone && <SuccessLine>{translate(`${texts}success`)}</SuccessLine>}
      </Form>
      <ErrorLine text={error} />
    </SecuritySection>
  );
}
