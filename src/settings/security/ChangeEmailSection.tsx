/*
 * Changes the email address in two steps: the new address starts a challenge, then a code is
 * verified against it. The pending state decides which form is on show. AddressForm fills it once
 * the start has succeeded, and CodeForm empties it through onEnd, whether the code was accepted or
 * the user cancelled. Each form has its own field state and runner, which go when the other form
 * takes its place.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useState } from "react";
import { useForm } from "react-hook-form";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { RichText } from "@/i18n/RichText";
import { iamClient } from "@/identity/identity";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { ErrorLine, SecuritySection, SuccessLine } from "./SecuritySection";
import { changeEmailSchema, verificationCodeSchema } from "./schemas";

const texts = "ulmera.settings.security.changeEmail.";

/** A new address that has still to be proven by a code. */
type Pending = { email: string; challengeId?: string };

export function ChangeEmailSection() {
  const translate = useTranslate();
  const [pending, setPending] = useState<Pending | null>(null);
  // Kept here rather than in a form, because it has to outlive CodeForm: the success line stands
  // beside the address form that comes back.
  const [isDone, setDone] = useState(false);
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
    >
      {pending ? (
        <CodeForm
          pending={pending}
          onEnd={(isVerified) => {
            // Emptying pending unmounts CodeForm and brings back a blank address form. After a
            // cancel isVerified is false, so no success line appears.
            setPending(null);
            setDone(isVerified);
          }}
        />
      ) : (
        <AddressForm onStart={() => setDone(false)} onSent={setPending} />
      )}
      {isDone && <SuccessLine>{translate(`${texts}success`)}</SuccessLine>}
    </SecuritySection>
  );
}

const formStyles = "flex flex-col items-start gap-4";

/**
 * onStart comes with each valid submit, before the request; onSent comes only after the request
 * has succeeded.
 */
type AddressProps = { onStart: () => void; onSent: (pending: Pending) => void };

function AddressForm({ onStart, onSent }: AddressProps) {
  const translate = useTranslate();
  const { busy, error, run } = useBusyRunner();
  const form = useForm({
    resolver: zodResolver(changeEmailSchema),
    defaultValues: { newEmail: "" },
  });
  const complaint = form.formState.errors.newEmail;
  // handleSubmit calls this only with values that the schema accepts. Otherwise it fills
  // formState.errors, and neither onStart nor the request happens.
  const send = form.handleSubmit(async ({ newEmail: email }) => {
    // Takes away the success line of an earlier change before the new try, so it can't stand
    // beside a new error.
    onStart();
    await run(async () => {
      // Read at the time of sending, so a language chosen while the form was open still counts.
      const locale = currentLanguage();
      const result = await iamClient.account.changeEmailStart({ email, locale });
      // onSent makes the parent replace this form with CodeForm. An answer without data leaves
      // challengeId undefined, and it is passed on like that.
      if (!result.error) onSent({ email, challengeId: result.data?.challenge_id });
      return result;
    });
  });
  return (
    <Form noValidate onSubmit={send} className={formStyles}>
      <Field invalid={complaint !== undefined}>
        <FieldLabel>{translate(`${texts}newEmail`)}</FieldLabel>
        <Input
          type="email"
          autoComplete="email"
          placeholder={translate(`${texts}newEmailPlaceholder`)}
          {...form.register("newEmail")}
        />
        <FieldError errors={[complaint]} />
      </Field>
      <Button type="submit" variant="secondary" disabled={busy}>
        {translate(busy ? `${texts}sendingLabel` : `${texts}sendCode`)}
      </Button>
      <ErrorLine text={error} />
    </Form>
  );
}

type CodeProps = { pending: Pending; onEnd: (isVerified: boolean) => void };

function CodeForm({ pending: { email, challengeId }, onEnd }: CodeProps) {
  const translate = useTranslate();
  const { busy, error, run } = useBusyRunner();
  const form = useForm({
    resolver: zodResolver(verificationCodeSchema),
    defaultValues: { code: "" },
  });
  const complaint = form.formState.errors.code;
  // Hides the browser's own confirm inside this component; a call to confirm here would submit the
  // form.
  const confirm = form.handleSubmit(async ({ code }) => {
    // The code goes together with the challengeId from the first step. The address isn't sent
    // again; it only serves the hint above the field.
    const verify = () => iamClient.account.changeEmailVerify({ challengeId, code });
    // After a failure the form stays with the typed code and the error, so the user can try again
    // within the same challenge.
    if (await run(verify)) onEnd(true);
  });
  return (
    <Form noValidate onSubmit={confirm} className={formStyles}>
      <p className="text-sm">
        <RichText
          textKey={`${texts}pendingHint`}
          values={{ email }}
          elements={{ 1: <b className="wrap-anywhere font-semibold" /> }}
        />
      </p>
      <Field invalid={complaint !== undefined}>
        <FieldLabel>{translate(`${texts}verificationCode`)}</FieldLabel>
        <Input
          inputMode="numeric"
          autoComplete="one-time-code"
          {...form.register("code")}
          autoFocus
        />
        <FieldError errors={[complaint]} />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button variant="secondary" onClick={() => onEnd(false)}>
          {translate("common.actions.cancel")}
        </Button>
        <Button type="submit" disabled={busy}>
          {translate(busy ? `${texts}verifyingLabel` : `${texts}confirmEmail`)}
        </Button>
      </div>
      <ErrorLine text={error} />
    </Form>
  );
}
