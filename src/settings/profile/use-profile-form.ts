/*
 * Holds the form for name, handle and bio, keeps it in step with the user's record and saves it.
 * Changes of the record flow into fields the user hasn't typed in. Submitting validates against
 * the schema and hands the values to saveProfile; a refusal lands on its field, and success shows
 * a toast and calls onDone.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useEffect, useEffectEvent } from "react";
import { useForm } from "react-hook-form";
import { toast } from "sonner";
import * as z from "zod/mini";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import {
  bioSchema,
  displayNameSchema,
  handleSchema,
} from "@/widgets/name-and-handle/name-and-handle";
import { saveProfile } from "@/widgets/name-and-handle/save-profile";

const schema = z.object({ displayName: displayNameSchema, handle: handleSchema, bio: bioSchema });
export type ProfileValues = z.infer<typeof schema>;

/** What the user says of themselves, while it is being changed. */
export function useProfileForm(me: User | undefined, onDone: () => void) {
  const { displayName = "", handle = "", bio = "" } = me ?? {};
  const form = useForm<ProfileValues>({
    resolver: zodResolver(schema),
    mode: "onTouched",
    defaultValues: { displayName, handle, bio },
  });
  const { isSubmitting } = form.formState;
  const refresh = useEffectEvent((values: ProfileValues) => {
    // What the user typed stays as it is, and while it is being saved so does everything.
    if (!isSubmitting) form.reset(values, { keepDirtyValues: true, keepErrors: true });
  });
  // Depends on the three texts and not on the record, so a new record with the same texts resets
  // nothing. The effect event reads the latest isSubmitting without making it a dependency.
  useEffect(() => refresh({ displayName, handle, bio }), [displayName, handle, bio]);

  const submit = form.handleSubmit(async (values) => {
    if (!me) return;
    const refusal = await saveProfile(ulmera(), values, handle);
    if (refusal) {
      const message = translate(refusal.key, refusal.params);
      form.setError(refusal.field, { message }, { shouldFocus: true });
      return;
    }
    toast.success(translate("ulmera.settings.profile.saved"));
    onDone();
  });
  // Unlike refresh, this keeps nothing: typed text and errors both go.
  const restore = () => form.reset({ displayName, handle, bio });
  return { form, submit, restore };
}
