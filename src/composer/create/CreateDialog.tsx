import type { FormEvent, ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import {
  DialogBody,
  DialogClose,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { isCoarsePointer } from "@/ui/pointer";

type DialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  icon: ReactNode;
  title: string;
  /** Drawn anew with each opening, and so begins empty. */
  children: ReactNode;
};

/** The frame that the dialogs for new polls and lists share. */
export function CreateDialog({ icon, title, children, ...props }: DialogProps) {
  return (
    <ResponsiveDialog {...props}>
      <ResponsiveDialogContent
        fullscreen
        // Else the keyboard of a phone hides half of the form before it was read.
        shouldFocusContent={isCoarsePointer()}
        className="sm:max-w-100"
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-3">
            {/* Not in the narrow header of a page. */}
            <span className="text-primary-text max-sm:hidden [&>svg]:size-5">{icon}</span>
            {title}
          </DialogTitle>
        </DialogHeader>
        {children}
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

export function CreateForm({ onSubmit, children }: { onSubmit: () => void; children: ReactNode }) {
  const translate = useTranslate();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // React hands it on to the composer's own form.
    event.stopPropagation();
    onSubmit();
  };
  return (
    <DialogForm noValidate onSubmit={submit}>
      <DialogBody className="flex flex-col gap-4">{children}</DialogBody>
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="ghost">{translate("ulmera.common.actions.cancel")}</Button>
        </DialogClose>
        <DialogSubmit>{translate("ulmera.common.actions.create")}</DialogSubmit>
      </DialogFooter>
    </DialogForm>
  );
}

/** The switches of such a dialog. */
export const Switches = ({ children }: { children: ReactNode }) => (
  <div className="divide-y divide-border rounded-xl bg-tint-rest [&>*]:px-3.5">{children}</div>
);
