/*
 * Puts the notifications panel into a fullscreen dialog. The caller holds the open state: the
 * dialog and the panel both report through onOpenChange, the panel only ever with false. The title
 * is given here because the panel, with page set, draws no header.
 */
import { useTranslate } from "@/i18n/i18n";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { NotificationsPanel } from "./NotificationsPanel";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** The notification centre on a phone. */
export function NotificationsDialog({ open, onOpenChange }: Props) {
  const t = useTranslate();
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange} hasAddress>
      <ResponsiveDialogContent fullscreen shouldFocusContent sheetClassName="p-0">
        <DialogTitle>{t("ulmera.left.notifications.title")}</DialogTitle>
        <NotificationsPanel page onClose={() => onOpenChange(false)} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
