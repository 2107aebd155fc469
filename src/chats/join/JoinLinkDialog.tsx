/*
 * Shows the chat behind an invitation in a dialog, with a way to join it. Invitation first looks
 * into the cache of link previews, then asks for the preview, and reads the cache again once that
 * request has settled. What is on screen therefore comes from the cache, never from the answer
 * itself. Null stands for a spinner, "nothing" for the empty state.
 */
import type { PreviewLinkResponse_ChatPreview } from "@proto/ulmera/v1/rpc/invite_pb";
import { Link2Off } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cachedLinkPreview, previewInviteLink } from "@/shell/links/link-previews";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Spinner } from "@/ui/controls/Spinner";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { ChatPreviewCard } from "@/widgets/chat-preview/ChatPreviewCard";

type Props = {
  /** Of the invitation; null while none is open. */
  secret: string | null;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

/** Welcomes somebody who followed an invitation. */
export function JoinLinkDialog({ secret, open, onOpenChange }: Props) {
  const translate = useTranslate();
  // Also the key of Invitation: another secret mounts a new one, which would otherwise start with
  // the chat found for the last.
  const shownSecret = useStillShown(secret);
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange} hasAddress>
      <ResponsiveDialogContent aria-describedby={undefined} shouldFocusContent className="pt-8">
        <DialogTitle className="sr-only">{translate("ulmera.left.joinLink.pageTitle")}</DialogTitle>
        {shownSecret !== null && (
          <Invitation key={shownSecret} secret={shownSecret} onDone={() => onOpenChange(false)} />
        )}
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/** "nothing": the link is dead, or leads to no chat. */
type Found = PreviewLinkResponse_ChatPreview | "nothing";

/**
 * Null means not asked yet or not kept. A cached entry without a value, or one that leads to a
 * call, counts as "nothing".
 */
function knownInvitation(secret: string): Found | null {
  const known = cachedLinkPreview("secret", secret);
  if (!known) return null;
  return "value" in known && known.value.kind.case === "chat" ? known.value.kind.value : "nothing";
}

function Invitation({ secret, onDone }: { secret: string; onDone: () => void }) {
  const translate = useTranslate();
  // Read while mounting, so a preview already in the cache appears without a spinner.
  const [found, setFound] = useState(() => knownInvitation(secret));
  useEffect(() => {
    // The request can't be called back, so an answer after unmounting is ignored by this flag.
    let isCurrent = true;
    const show = () => {
      // What failed isn't always kept.
      if (isCurrent) setFound(knownInvitation(secret) ?? "nothing");
    };
    // Success and failure share one handler, because the cache tells them apart. If it holds
    // nothing even now, "nothing" ends the spinner.
    previewInviteLink(secret).then(show, show);
    return () => {
      isCurrent = false;
    };
  }, [secret]);
  if (found === null) return <Spinner className="m-auto my-12 size-6 text-muted-foreground" />;
  // A preview of the right kind may still lack its chat, as message fields in protobuf are
  // optional.
  if (found === "nothing" || !found.chat) {
    return <EmptyState icon={<Link2Off />} title={translate("ulmera.left.joinLink.invalid")} />;
  }
  return (
    <ChatPreviewCard
      variant="arrival"
      chat={found.chat}
      participantsCount={found.participantsCount}
      secret={secret}
      onDone={onDone}
    />
  );
}
