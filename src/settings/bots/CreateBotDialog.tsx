/*
 * Shows a dialog with three text fields and asks the client to create a bot from what they hold.
 * react-hook-form keeps the typed values, and the zod schema has to pass before the submit handler
 * runs. On success the dialog closes, the form is emptied and the new token goes to the caller. On
 * failure the dialog stays open, and the message lands at the field it concerns or below all of
 * them.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useForm } from "react-hook-form";
import * as z from "zod/mini";
import { ulmera } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { type HandleFormError, handleErrorMessage } from "@/derived/handles/handle-verdicts";
import { translate as translateNow, useTranslate } from "@/i18n/i18n";
import { useChangesSetAside } from "@/shell/set-aside";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import {
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import {
  BIO_LENGTH,
  bioSchema,
  displayNameSchema,
  handleSchema,
  NAME_LENGTH,
} from "@/widgets/name-and-handle/name-and-handle";

const texts = "ulmera.settings.bots";

export const botFormSchema = z.object({
  displayName: displayNameSchema,
  handle: handleSchema.check(
    z.refine((handle) => /bot$/i.test(handle), {
      // A function, so the text is translated when the check fails and not once when the module
      // loads.
      error: () => translateNow(`${texts}.handleSuffix`),
    }),
  ),
  bio: bioSchema,
});
type BotFormValues = z.infer<typeof botFormSchema>;

/**
 * Both the first values and the target of the reset, so the form after a creation equals a fresh
 * one.
 */
const noValues: BotFormValues = { displayName: "", handle: "", bio: "" };
/**
 * Stands in when handleErrorMessage has no answer for an error. "root" is no input, so its text
 * shows below the fields.
 */
const failed: HandleFormError = { field: "root", key: `${texts}.error` };

const fields = [
  { name: "displayName", maxLength: NAME_LENGTH },
  { name: "handle", maxLength: 32 },
  { name: "bio", maxLength: BIO_LENGTH },
] as const;

type Props = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The bot is there, with its first token. */
  onToken: (token: string) => void;
};

/** Makes a bot. What was typed outlives a closing without one. */
export function CreateBotDialog({ open, onOpenChange, onToken }: Props) {
  const translate = useTranslate();
  // With "onTouched" a field is first checked when it loses the focus, and from then on at each
  // change.
  const form = useForm<BotFormValues>({
    resolver: zodResolver(botFormSchema),
    mode: "onTouched",
    defaultValues: noValues,
  });
  const { errors, isSubmitting } = form.formState;
  const forget = useChangesSetAside("bot", form);
  const submit = form.handleSubmit(async ({ displayName, handle, bio }) => {
    try {
      // An empty bio is left undefined instead of being sent as "". The handle is normalized only
      // here; the field keeps what was typed.
      const made = await ulmera().bots.create({
        displayName,
        handle: normalizeHandle(handle),
        bio: bio || undefined,
      });
      // Reached only once the bot exists. A rejected creation skips these four calls, so the
      // dialog and the typed text stay for another try.
      onOpenChange(false);
      form.reset(noValues);
      forget();
      onToken(made.token);
    } catch (error) {
      const { field, key, params } = handleErrorMessage(error) ?? failed;
      // The focus moves to the named field, so the user can correct it at once.
      form.setError(field, { message: translate(key, params) }, { shouldFocus: true });
    }
  });
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent fullscreen>
        <DialogForm noValidate onSubmit={submit}>
          <DialogHeader>
            <DialogTitle>{translate(`${texts}.create`)}</DialogTitle>
            <DialogDescription>{translate(`${texts}.createDescription`)}</DialogDescription>
          </DialogHeader>
          <DialogBody className="flex flex-col gap-4">
            {fields.map(({ name, maxLength }) => (
              <Field key={name} invalid={errors[name] !== undefined}>
                <FieldLabel>{translate(`ulmera.settings.profile.${name}`)}</FieldLabel>
                <Input
                  autoComplete="off"
                  autoCapitalize={name === "handle" ? "none" : undefined}
                  spellCheck={name === "handle" ? false : undefined}
                  maxLength={maxLength}
                  {...form.register(name)}
                />
                <FieldError>{errors[name]?.message}</FieldError>
              </Field>
            ))}
            <FieldError className="text-sm">{errors.root?.message}</FieldError>
          </DialogBody>
          <DialogFooter>
            <DialogSubmit loading={isSubmitting}>{translate(`${texts}.create`)}</DialogSubmit>
          </DialogFooter>
        </DialogForm>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
