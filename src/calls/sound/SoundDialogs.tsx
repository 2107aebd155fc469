import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { SoundLabelForm } from "./SoundLabelForm";
import { type SoundLabelValues, splitSoundLabel } from "./sound-label";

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
  return (
    <SoundDialog
      open={file !== null}
      title={translate("ulmera.soundboard.add.title")}
      onClose={onClose}
    >
      {file && (
        <SoundLabelForm
          key={`${file.name}:${file.size}`}
          fileName={file.name}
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
  return (
    <SoundDialog
      open={label !== null}
      title={translate("ulmera.soundboard.edit.title")}
      onClose={onClose}
    >
      {label !== null && (
        <SoundLabelForm
          key={label}
          initial={splitSoundLabel(label)}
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

const SoundDialog = ({ open, title, onClose, children }: SoundDialogProps) => (
  <ResponsiveDialog open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
    <ResponsiveDialogContent fullscreen aria-describedby={undefined} className="sm:max-w-100">
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
      </DialogHeader>
      {children}
    </ResponsiveDialogContent>
  </ResponsiveDialog>
);
