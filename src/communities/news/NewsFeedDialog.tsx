/*
 * Puts the news header and the feed variant of the list into a dialog that its caller opens and
 * closes. The dialog's own close button is off because the header takes one as its child, in line
 * with the button that marks all as read. The visible heading is a plain span, so a hidden title
 * names the dialog.
 */
import { useTranslate } from "@/i18n/i18n";
import { CloseButton } from "@/ui/overlays/CloseButton";
import { DialogBody, DialogClose, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { NewsList, NewsListHeader } from "./NewsList";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

export function NewsFeedDialog(props: Props) {
  const translate = useTranslate();
  return (
    <ResponsiveDialog hasAddress {...props}>
      <ResponsiveDialogContent
        shouldFocusContent
        showCloseButton={false}
        className="gap-2 pt-2"
        sheetClassName="h-[calc(var(--app-h)*0.85)] pt-8"
      >
        <DialogTitle className="sr-only">{translate("ulmera.app.news.title")}</DialogTitle>
        <NewsListHeader className="shrink-0">
          <DialogClose asChild>
            <CloseButton className="-mr-2" />
          </DialogClose>
        </NewsListHeader>
        <DialogBody>
          <NewsList variant="feed" />
        </DialogBody>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
