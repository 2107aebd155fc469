/*
 * Asks for the emoji and name of a sound, either before its upload or to change them later. Both
 * dialogs wrap the same form in the same shell and open as soon as the parent hands them something
 * other than null. Nothing is saved here: the form's values go to onSubmit, and the parent closes
 * the dialog by going back to null.
 */
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { isCoarsePointer } from "@/ui/pointer";
import { SoundLabelForm } from "./SoundLabelForm";
import { type SoundLabelValues, splitSoundLabel } from "./sound-label";

/** On a phone it would bring up the keyboard over the rest. */
function focusName(event: Event): void {
  // Without this the dialog would move the focus itself, and the choice below would not hold.
  event.preventDefault();
  const panel = event.currentTarget as HTMLElement;
  // With a coarse pointer, or without an input, the panel takes the focus, so that it still moves
  // into the dialog.
  const name = isCoarsePointer() ? null : panel.querySelector("input");
  (name ?? panel).focus();
}

type Props = {
  onClose: () => void;
  onSubmit: (values: SoundLabelValues) => Promise<void>;
};

type AddProps = Props & {
  /** Null while there is none to name. */
  file: File | null;
};

/** Names a sound before it is uploaded. */
export function AddSoundDialog({ file, onClose, onSubmit }: AddProps) {
  const translate = useTranslate();
  // The form is drawn from this value, while `open` looks at the file itself. Name and size form
  // its key, so a following file that differs in either starts with empty fields.
  const shown = useStillShown(file);
  return (
    <SoundDialog
      open={file !== null}
      title={translate("ulmera.soundboard.add.title")}
      onClose={onClose}
    >
      {shown && (
        <SoundLabelForm
          key={`${shown.name}:${shown.size}`}
          fileName={shown.name}
          submitLabel={translate("common.actions.add")}
          onSubmit={onSubmit}
        />
      )}
    </SoundDialog>
  );
}

type EditProps = Props & {
  /** Null while none is changed. */
  label: string | null;
};

export function EditSoundDialog({ label, onClose, onSubmit }: EditProps) {
  const translate = useTranslate();
  // Compared with null below, not tested for truth, because an empty label can be edited too.
  const shown = useStillShown(label);
  return (
    <SoundDialog
      open={label !== null}
      title={translate("ulmera.soundboard.edit.title")}
      onClose={onClose}
    >
      {shown !== null && (
        <SoundLabelForm
          key={shown}
          initial={splitSoundLabel(shown)}
          submitLabel={translate("common.actions.save")}
          onSubmit={onSubmit}
        />
      )}
    </SoundDialog>
  );
}

type SoundDialogProps = {
  open: boolean;
  title: string;
  onClose: () => void;
  children: ReactNode;
};

/**
 * Only closing is passed on. Opening is up to the `open` prop, so the dialog can't open by itself.
 */
const SoundDialog = ({ open, title, onClose, children }: SoundDialogProps) => (
  <ResponsiveDialog open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
    <ResponsiveDialogContent
      fullscreen
      aria-describedby={undefined}
      onOpenAutoFocus={focusName}
      className="sm:max-w-100"
    >
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
      </DialogHeader>
      {children}
    </ResponsiveDialogContent>
  </ResponsiveDialog>
);
