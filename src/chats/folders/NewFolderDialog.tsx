/*
 * Shows a dialog that asks for a title and creates a chat folder, optionally with one chat already
 * in it. The schema cleans and checks the title, createFolder works out the place and sends the
 * request, and the form closes the dialog only after that has succeeded. What was typed is set
 * aside under the key "folder", so that a form mounted later can start from it.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { useState } from "react";
import { useForm } from "react-hook-form";
import * as z from "zod/mini";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { translate, useTranslate } from "@/i18n/i18n";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Form } from "@/ui/controls/Form";
import { Input } from "@/ui/controls/Input";
import { DialogFooter, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";

/**
 * Used twice: the input stops typing at this length, and the schema checks the title again after
 * its spaces have been trimmed and collapsed.
 */
export const FOLDER_TITLE_MAX = 32;

/** One line without gaps. */
const schema = z.object({
  title: z.string().check(
    z.trim(),
    z.overwrite((title) => title.replace(/\s+/g, " ")),
    z.minLength(1, { error: () => translate("ulmera.left.newFolder.titleRequired") }),
    z.maxLength(FOLDER_TITLE_MAX, {
      // A function rather than a finished text, so the message is translated when the check fails
      // and not when the module loads.
      error: () => translate("ulmera.left.newFolder.titleTooLong"),
    }),
  ),
});

type Props = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Stands in the folder from the start. */
  initialChatId?: string;
};

/** The new folder follows all others. */
function createFolder({ chats, stores }: UlmeraClient, title: string, chatId?: string) {
  // One past the highest ord: 0, 1 and 4 give 5. The -1 covers having no folders, where
  // Math.max(-1) + 1 gives 0; without it the maximum of nothing would be -Infinity.
  const ords = [...stores.folders.values()].map((folder) => folder.ord);
  const chatIds = chatId ? [chatId] : [];
  return chats.upsertFolder({ title, ord: Math.max(-1, ...ords) + 1, chatIds });
}

export function NewFolderDialog({ open, onOpenChange, initialChatId }: Props) {
  const t = useTranslate();
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent>
        <DialogHeader>
          <DialogTitle>{t("ulmera.left.newFolder.title")}</DialogTitle>
        </DialogHeader>
        <NewFolderForm chatId={initialChatId} onDone={() => onOpenChange(false)} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

type FormProps = { chatId?: string; onDone: () => void };

/** Inside the dialog: each opening begins with an empty one. */
function NewFolderForm({ chatId, onDone }: FormProps) {
  const t = useTranslate();
  // The initializer of useState runs on mount and not on later renders, so the values set aside
  // are read as a starting point and typing does not read them again.
  const [before] = useState(() => valuesSetAside<{ title: string }>("folder"));
  const form = useForm({
    resolver: zodResolver(schema),
    mode: "onTouched",
    defaultValues: { title: "", ...before },
  });
  // An empty title yields null, so there is nothing worth keeping from an untouched form.
  const forget = useSetAside("folder", () => (form.getValues("title") ? form.getValues() : null));
  const { errors, isSubmitting } = form.formState;
  // The title arrives as the schema leaves it: "  Work   chats " is sent as "Work chats", and one
  // of spaces alone fails the length check before getting here.
  const submit = form.handleSubmit(async ({ title }) => {
    try {
      await createFolder(ulmera(), title, chatId);
      // Runs only once the folder exists. If the request fails, the catch shows a toast, and both
      // the dialog and the typed title stay for another try.
      forget();
      onDone();
    } catch (error) {
      toastError("ulmera.left.chatMenu.failed", error);
    }
  });
  return (
    <Form noValidate onSubmit={submit} className="contents">
      <Field invalid={errors.title !== undefined}>
        <FieldLabel>{t("ulmera.left.newFolder.nameLabel")}</FieldLabel>
        <Input
          autoFocus
          maxLength={FOLDER_TITLE_MAX}
          placeholder={t("ulmera.left.newFolder.namePlaceholder")}
          {...form.register("title")}
        />
        <FieldError>{errors.title?.message}</FieldError>
      </Field>
      <DialogFooter>
        <Button type="submit" loading={isSubmitting} disabled={isSubmitting}>
          {t("ulmera.left.newFolder.create")}
        </Button>
      </DialogFooter>
    </Form>
  );
}
