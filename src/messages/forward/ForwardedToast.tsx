/*
 * Shows a card through sonner after messages were forwarded: the chat they went to, a line of
 * preview text and a button that leads there. The exported function wraps the card in a custom
 * toast and supplies the close handler itself, which is why callers pass the other props without
 * it. The component keeps no state, and both of its ways out end in the same dismissal.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { X } from "lucide-react";
import { toast } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import type { ForwardPreview } from "./forward-messages";

/**
 * Milliseconds, as sonner counts them: 6000 is six seconds.
 */
const FORWARD_TOAST_MS = 6000;

type Props = {
  to: Chat;
  /** Of the chat, and of the forum before that of a topic. */
  title: string;
  /**
   * With null the quoted line is left out, while the title and the button remain.
   */
  preview: ForwardPreview | null;
  onOpen: () => void;
  onClose: () => void;
};

/** Says what went where, and leads there. */
export function showForwardedToast(props: Omit<Props, "onClose">): void {
  // The id belongs to this one toast, so closing the card leaves other toasts standing.
  toast.custom((id) => <ForwardedToast {...props} onClose={() => toast.dismiss(id)} />, {
    duration: FORWARD_TOAST_MS,
    // The card has its own.
    closeButton: false,
  });
}

function ForwardedToast({ to, title, preview, onOpen, onClose }: Props) {
  const translate = useTranslate();
  // A custom toast doesn't go away by itself on a press inside it, so opening the chat also
  // dismisses the card.
  const open = () => {
    onOpen();
    onClose();
  };
  return (
    <div className="mx-auto grid w-96 max-w-full grid-cols-1 gap-2.5 rounded-2xl bg-popover p-3 text-popover-foreground text-sm shadow-popup inset-ring-1 inset-ring-foreground/15 [--on:hsl(var(--popover))]">
      <div className="flex items-center gap-2.5">
        <ChatAvatar chat={to} title={title} size="sm" />
        <b className="min-w-0 flex-1 truncate font-semibold">
          {translate("ulmera.middle.forward.sent", { title })}
        </b>
        <IconButton
          size="sm"
          icon={<X />}
          aria-label={translate("common.actions.close")}
          onClick={onClose}
        />
      </div>
      {preview && (
        <p className="flex gap-2 rounded-bubble rounded-br-bubble-joined bg-[hsl(var(--bubble-own))] px-3 py-1.5 text-[hsl(var(--bubble-own-foreground))]">
          <span className="min-w-0 flex-1 truncate">
            {preview.author && <b className="font-semibold">{preview.author}: </b>}
            {preview.text}
          </span>
          {preview.more > 0 && (
            <span className="opacity-80">
              {translate("ulmera.middle.forward.moreShort", { count: preview.more })}
            </span>
          )}
        </p>
      )}
      <Button variant="soft" onClick={open}>
        {translate("ulmera.middle.forward.open")}
      </Button>
    </div>
  );
}
