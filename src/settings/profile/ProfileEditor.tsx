/*
 * Renders the fields of the own profile while it is being edited, unfolding them when it is
 * mounted. Name, handle and bio are registered with the form that the parent made, and the custom
 * status is read from and written to the draft instead. Nothing is saved from here directly:
 * submitting calls the parent's handler, and the button for it stands outside this component.
 * Errors and the verdict on the handle flow back in through the form and the check.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { motion } from "motion/react";
import { type FormEventHandler, useEffect, useRef } from "react";
import type { UseFormReturn } from "react-hook-form";
import type { HandleCheck } from "@/derived/handles/handle-verdicts";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { useChangesSetAside } from "@/shell/set-aside";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { Textarea } from "@/ui/controls/Textarea";
import { focusFirstField } from "@/ui/focus-first-field";
import { DialogForm } from "@/ui/overlays/DialogParts";
import { useDialogState } from "@/ui/overlays/dialog-context";
import { CustomStatusLine } from "@/widgets/custom-status/CustomStatusLine";
import type { StatusDraft } from "@/widgets/custom-status/status-draft";
import { HandleField } from "@/widgets/name-and-handle/HandleField";
import { BIO_LENGTH, NAME_LENGTH } from "@/widgets/name-and-handle/name-and-handle";
import { PROFILE_SECTION_TRANSITION } from "@/widgets/profile/styles";
import type { ProfileValues } from "./use-profile-form";

/**
 * The parent owns the form, the check and the draft, because it needs them too: for the preview in
 * the hero, for disabling the save button, and for stopping the draft when the user cancels.
 */
type Props = {
  id: string;
  user: User;
  form: UseFormReturn<ProfileValues>;
  onSubmit: FormEventHandler<HTMLFormElement>;
  check: HandleCheck;
  /** Saves itself while it is being written. */
  status: StatusDraft;
};

/** The fields of the own profile. */
export function ProfileEditor({ id, user, form, onSubmit, check, status }: Props) {
  const translate = useTranslate();
  // The status isn't a field of the form, so typing it neither marks the form as changed nor runs
  // the schema. The inputs show what the draft holds, and each change goes back to it.
  const { emoji, text } = useValue(status.draft);
  const { errors } = form.formState;
  const size = useDialogState().isSheet ? "lg" : "default";
  const fields = useRef<HTMLDivElement>(null);
  // Runs once per mount, and the editor is mounted anew each time editing begins. Focus thus moves
  // at the start and isn't pulled away during typing.
  useEffect(() => focusFirstField(fields.current), []);
  // Gets the form alone; the draft of the status isn't part of it.
  useChangesSetAside("profile", form);
  // The browser's own validation is switched off with noValidate, so that the messages of the
  // schema appear under the fields. The length limits on the inputs only stop further typing,
  // while the schema still judges the values. A verified user sees the handle but has it frozen.
  return (
    <motion.div
      ref={fields}
      initial={{ height: 0, opacity: 0 }}
      animate={{ height: "auto", opacity: 1 }}
      transition={PROFILE_SECTION_TRANSITION}
      // The rings of focus reach beyond the fields.
      className="-mx-1 shrink-0 px-1"
    >
      <DialogForm id={id} noValidate onSubmit={onSubmit}>
        <Field invalid={errors.displayName !== undefined}>
          <FieldLabel>{translate("ulmera.settings.profile.displayName")}</FieldLabel>
          <Input
            autoComplete="name"
            maxLength={NAME_LENGTH}
            size={size}
            {...form.register("displayName")}
          />
          <FieldError>{errors.displayName?.message}</FieldError>
        </Field>
        <HandleField
          label={translate("ulmera.settings.profile.handle")}
          error={errors.handle?.message}
          check={check}
          isFrozen={user.verified}
          size={size}
          {...form.register("handle")}
        />
        <section className="flex flex-col gap-1.5">
          <h3 className="font-semibold text-sm">
            {translate("ulmera.left.statusPopover.customTitle")}
          </h3>
          <CustomStatusLine
            emoji={emoji}
            text={text}
            onEmoji={(chosen) => status.setEmoji(chosen)}
            onText={(typed) => status.setText(typed)}
          />
        </section>
        <Field invalid={errors.bio !== undefined}>
          <FieldLabel>{translate("ulmera.settings.profile.bio")}</FieldLabel>
          <Textarea maxLength={BIO_LENGTH} size={size} {...form.register("bio")} />
          <FieldError>{errors.bio?.message}</FieldError>
        </Field>
      </DialogForm>
    </motion.div>
  );
}
