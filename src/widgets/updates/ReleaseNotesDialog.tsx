/*
 * Shows the version and Markdown notes held in the shared `releaseNotesDialog` value, while the
 * parent controls whether the dialog is open.
 */
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { releaseNotesDialog } from "@/shell/desktop/updates";
import { Dialog, DialogContent } from "@/ui/overlays/Dialog";
import { DialogBody, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { MarkdownView } from "@/widgets/markdown/MarkdownView";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** Tells what is new in a version. */
export function ReleaseNotesDialog(props: Props) {
  const translate = useTranslate();
  // The value is null when no notes are asked for, so `?? {}` lets the destructuring succeed and
  // both texts fall back to empty strings.
  const { version = "", notes = "" } = useStillShown(useValue(releaseNotesDialog)) ?? {};
  return (
    <Dialog {...props}>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>{translate("ulmera.app.update.releaseNotesTitle", { version })}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <MarkdownView source={notes} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  );
}
