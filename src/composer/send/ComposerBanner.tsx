/*
 * Renders the strip over the text field that names the message being edited or answered. The
 * title, the thumbnail and the preview line all derive from `row`, which may still be absent; the
 * banner then shows placeholders rather than nothing. The close button only calls `onClose`, so
 * the parent decides whether that ends an edit or an answer.
 */
import { Pencil, Reply, X } from "lucide-react";
import { ulmera } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { senderDisplayName } from "@/text/names";
import { messagePreview } from "@/text/previews";
import { firstVisualFile, hasCodeEntity } from "@/text/quote-preview";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { MessageMediaThumb } from "@/ui/peer/MessageMediaThumb";

type ComposerBannerProps = {
  isEditing: boolean;
  /** The message that is edited or answered, as far as it is loaded. */
  row?: MessageRow | null;
  /** The part of it that the answer quotes. */
  quote: string | null;
  onClose: () => void;
};

/** Says above the text what the message is for. */
export function ComposerBanner({ isEditing, row, quote, onClose }: ComposerBannerProps) {
  const translate = useTranslate();
  const { files } = ulmera().stores;
  const message = row?.message;
  const file = useDerived(() => firstVisualFile(message, files), [message, files]);
  // An answer is titled with the sender's name; while that is empty, for instance before the row
  // is loaded, the general word for a reply stands in.
  const title = isEditing
    ? translate("ulmera.middle.composer.editing")
    : senderDisplayName(row?.sender) || translate("ulmera.middle.composer.reply");
  // Without a row this is "…". A quote goes before it, but only in an answer: quoting "at noon"
  // shows «at noon», while an edit shows the preview.
  const preview = useDerived(() => {
    if (!row) return "…";
    const override = { pollQuestion: row.poll?.question?.text, todoTitle: row.todo?.title?.text };
    return messagePreview(row.message, files, override);
  }, [row, files]);
  const Icon = isEditing ? Pencil : Reply;
  return (
    <div className="mb-1.5 ml-1.5 flex items-center gap-2.5 border-border/70 border-b pr-1 pb-1.5 pl-2.5">
      <Icon aria-hidden="true" className="size-5 shrink-0 text-primary-text" />
      <MessageMediaThumb file={file} />
      <div className="min-w-0 flex-1">
        <p className="truncate font-semibold text-primary-text text-xs">{title}</p>
        <p
          className={cn(
            "truncate text-muted-foreground text-sm",
            hasCodeEntity(message) && "font-mono",
          )}
        >
          {quote && !isEditing ? `«${quote}»` : preview}
        </p>
      </div>
      <IconButton
        icon={<X />}
        size="sm"
        aria-label={translate("common.actions.close")}
        onClick={onClose}
      />
    </div>
  );
}
