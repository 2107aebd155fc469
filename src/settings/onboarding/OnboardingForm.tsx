/*
 * Shows the form for the display name and the handle, with a live preview above it. The record in
 * me gives the first values and later refreshes the fields the user hasn't changed. What is typed
 * goes through useWatch to the preview and to the handle check, whose status can block the button.
 * On submit the values pass the schema and go to saveProfile: a refusal becomes an error in the
 * form, no refusal counts the completion and calls onDone.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { motion, type Variants } from "motion/react";
import { type ReactNode, useEffect, useEffectEvent } from "react";
import { useForm, useWatch } from "react-hook-form";
import * as z from "zod/mini";
import type { UlmeraClient } from "@/client/current-client";
import { handleStatusKey } from "@/derived/handles/handle-verdicts";
import { useHandleAvailability } from "@/derived/handles/use-handle-availability";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { HandleField } from "@/widgets/name-and-handle/HandleField";
import {
  displayNameSchema,
  handleSchema,
  NAME_LENGTH,
} from "@/widgets/name-and-handle/name-and-handle";
import { saveProfile } from "@/widgets/name-and-handle/save-profile";
import { ProfilePreview } from "./ProfilePreview";

/**
 * The resolver runs this before the submit callback, so saveProfile is reached only with values
 * that both schemas accept, as the schemas put them out.
 */
const schema = z.object({ displayName: displayNameSchema, handle: handleSchema });
type OnboardingValues = z.infer<typeof schema>;

type Props = { client: UlmeraClient; me: User; onDone: () => void };

export function OnboardingForm({ client, me, onDone }: Props) {
  const translate = useTranslate();
  const { displayName, handle, verified } = me;
  const form = useForm<OnboardingValues>({
    resolver: zodResolver(schema),
    mode: "onTouched",
    defaultValues: { displayName, handle },
  });
  const { errors, isSubmitting } = form.formState;
  // useWatch types its result as partial; the cast holds because defaultValues gives both fields a
  // value.
  const typed = useWatch({ control: form.control }) as OnboardingValues;
  // The button below depends on this: it is disabled while the status is "checking" or while
  // handleStatusKey gives a key for it. A check that failed doesn't block it, and the handle is
  // then judged on saving.
  const check = useHandleAvailability(typed.handle);

  // As an effect event it reads the latest isSubmitting without being a dependency, so the start
  // or end of a save doesn't reset the form. Example: only the handle was typed and the record's
  // name goes from "anna" to "Anna"; the name field takes "Anna" and the handle stays as typed.
  const refresh = useEffectEvent((values: OnboardingValues) => {
    // What the user typed stays as it is, and while it is being saved so does everything.
    if (!isSubmitting) form.reset(values, { keepDirtyValues: true, keepErrors: true });
  });
  // Depends on the two strings and not on me: a new record object with the same name and handle
  // must not reset the form.
  useEffect(() => refresh({ displayName, handle }), [displayName, handle]);
  // It holds the beginning of the mail address: whoever types writes over it.
  const { setFocus } = form;
  // Depends on setFocus alone, so that renders caused by typing don't select the name again.
  useEffect(() => setFocus("displayName", { shouldSelect: true }), [setFocus]);

  // isSubmitting stays true until this callback settles; that holds back refresh and shows the
  // button as loading during the whole save.
  const submit = form.handleSubmit(async (values) => {
    const refusal = await saveProfile(client, values, "");
    if (!refusal) {
      trackAnalytics("onboarding_complete");
      return onDone();
    }
    const message = translate(refusal.key, refusal.params);
    // An error for a field is shown at that field and takes the focus there; one for "root" is
    // shown above the button.
    form.setError(refusal.field, { message }, { shouldFocus: true });
  });

  return (
    <>
      <ProfilePreview client={client} me={me} {...typed} />
      <Form
        noValidate
        onSubmit={submit}
        className="flex shrink-0 flex-col px-6 pt-6 pb-7 sm:px-7.5"
      >
        <DialogTitle className="text-center text-2xl">
          {translate("ulmera.app.onboarding.title")}
        </DialogTitle>
        <p className="mt-1 mb-6 text-balance text-center text-muted-foreground">
          {translate("ulmera.app.onboarding.subtitle")}
        </p>
        <motion.div
          className="flex flex-col gap-4"
          initial="hidden"
          animate="shown"
          variants={oneAfterAnother}
        >
          <Item>
            <Field invalid={errors.displayName !== undefined}>
              <FieldLabel>{translate("ulmera.app.onboarding.fields.displayName")}</FieldLabel>
              <Input
                autoComplete="name"
                maxLength={NAME_LENGTH}
                placeholder={translate("ulmera.app.onboarding.placeholders.displayName")}
                {...form.register("displayName")}
                size="lg"
              />
              <FieldError>{errors.displayName?.message}</FieldError>
            </Field>
          </Item>
          <Item>
            <HandleField
              label={translate("ulmera.app.onboarding.fields.username")}
              placeholder={translate("ulmera.app.onboarding.placeholders.username")}
              hint={translate("ulmera.app.onboarding.username.hint")}
              error={errors.handle?.message}
              check={check}
              isFrozen={verified}
              {...form.register("handle")}
              size="lg"
            />
          </Item>
          <Item>
            <FieldError className="mb-3 text-center text-sm">{errors.root?.message}</FieldError>
            <Button
              type="submit"
              size="lg"
              loading={isSubmitting}
              disabled={
                verified || check.status === "checking" || handleStatusKey(check.status) !== null
              }
              className="w-full"
            >
              {translate("ulmera.app.onboarding.submit")}
            </Button>
          </Item>
        </motion.div>
      </Form>
    </>
  );
}

/**
 * Starts the three items one after another: at 0.05, 0.11 and 0.17 seconds.
 */
const oneAfterAnother: Variants = {
  shown: { transition: { delayChildren: 0.05, staggerChildren: 0.06 } },
};
/**
 * The names must match initial and animate on the parent, for the items have neither and inherit
 * both from it.
 */
const rise: Variants = {
  hidden: { opacity: 0, y: 12 },
  shown: { opacity: 1, y: 0, transition: { type: "spring", stiffness: 120, damping: 18 } },
};
const Item = ({ children }: { children: ReactNode }) => (
  <motion.div variants={rise}>{children}</motion.div>
);
