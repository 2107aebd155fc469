/*
 * Asks for an email address, creates an invitation for it and hands the address and the link to
 * onSent. The schema checks the input before the service is called, and its messages appear at the
 * field. A failure after that is turned into a text by failureText and shown below the field as an
 * error of the whole form.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { SendHorizontal } from "lucide-react";
import { motion } from "motion/react";
import { useForm } from "react-hook-form";
import * as z from "zod/mini";
import { translate, useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { isRecord } from "@/lib/is-record";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { isCoarsePointer } from "@/ui/pointer";
import { createFriendInvite } from "./friend-invites";
import type { SentInvite } from "./InviteSent";

/**
 * Trimming comes first, so a field of spaces counts as empty. There abort ends the checks, or an
 * empty field would also be called invalid. The messages are functions, so they are translated
 * when a check fails and not when the module loads.
 */
const schema = z.object({
  email: z
    .string()
    .check(
      z.trim(),
      z.minLength(1, { error: () => translate("ulmera.invite.emailRequired"), abort: true }),
      z.email({ error: () => translate("ulmera.invite.emailInvalid") }),
    ),
});

function failureText(error: unknown): string {
  // An error that is no record makes this false, which matches no case and ends in the general
  // text.
  switch (isRecord(error) && error.code) {
    case "invite_quota_exceeded":
      return translate("ulmera.invite.quotaExceeded");
    case "email_taken":
      return translate("ulmera.invite.isMember");
    default:
      return translate("ulmera.invite.failed");
  }
}

export function InviteForm({ onSent }: { onSent: (invite: SentInvite) => void }) {
  const t = useTranslate();
  const form = useForm({ resolver: zodResolver(schema), defaultValues: { email: "" } });
  const { errors, isSubmitting } = form.formState;
  const submit = form.handleSubmit(async ({ email }) => {
    try {
      // The address is the schema's output, already trimmed.
      const link = await createFriendInvite(email);
      trackAnalytics("send_invite");
      onSent({ email, link });
    } catch (error) {
      // An error on "root" belongs to no field, and react-hook-form drops it at the next submit,
      // so it doesn't block another try.
      form.setError("root", { message: failureText(error) });
    }
  });
  // With noValidate the browser doesn't stop the submit over the email type, and the schema's own
  // messages get their turn.
  return (
    <Form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <Field invalid={errors.email !== undefined}>
        <FieldLabel>{t("ulmera.invite.emailLabel")}</FieldLabel>
        <Input
          type="email"
          size="lg"
          autoComplete="off"
          autoFocus={!isCoarsePointer()}
          placeholder={t("ulmera.invite.emailPlaceholder")}
          {...form.register("email")}
        />
        <FieldError>{errors.email?.message}</FieldError>
      </Field>
      {errors.root && <FieldError>{errors.root.message}</FieldError>}
      <motion.div
        whileHover={{ scale: 1.015 }}
        whileTap={{ scale: 0.96 }}
        transition={{ type: "spring", stiffness: 420, damping: 18 }}
      >
        <Button type="submit" size="lg" loading={isSubmitting} className="w-full active:scale-100">
          <SendHorizontal />
          {t(isSubmitting ? "ulmera.invite.submitting" : "ulmera.invite.submit")}
        </Button>
      </motion.div>
    </Form>
  );
}
