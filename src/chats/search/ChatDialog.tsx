/*
 * Shows the preview card of a found chat in a dialog that is open exactly while there is a hit.
 * The owner holds the hit and has to clear it in onClose, which is called both when the dialog is
 * dismissed and when the card is done.
 */
import type { SearchChatsResponse_Hit } from "@proto/ulmera/v1/rpc/chat_pb";
import { useTranslate } from "@/i18n/i18n";
import { DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { ChatPreviewCard } from "@/widgets/chat-preview/ChatPreviewCard";

type Props = { hit: SearchChatsResponse_Hit | null; onClose: () => void };

/** Shows a chat that was found, and the way into it. */
export function ChatDialog({ hit, onClose }: Props) {
  const translate = useTranslate();
  // Whether the dialog is open follows hit, but the card is drawn from this value, so that it
  // needn't vanish at the moment hit becomes null.
  const shownHit = useStillShown(hit);
  return (
    <ResponsiveDialog open={hit !== null} onOpenChange={onClose}>
      <ResponsiveDialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{translate("ulmera.left.joinLink.pageTitle")}</DialogTitle>
        </DialogHeader>
        {shownHit?.chat && (
          <ChatPreviewCard
            chat={shownHit.chat}
            participantsCount={shownHit.participantsCount}
            isMember={shownHit.isMember}
            onDone={onClose}
            className="inset-ring-0 p-0"
          />
        )}
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
