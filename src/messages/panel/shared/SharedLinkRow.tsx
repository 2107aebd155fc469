/*
 * Draws the link of a message as a row that jumps to it, with buttons to open and to copy the
 * address. The title is shortened by `shownLink`, while the buttons work with the whole address as
 * `safeHref` returns it. Where there is no link, the preview or a general word is the title and
 * the buttons are left out.
 */
import { Check, Copy, ExternalLink, Link } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";
import { lastMessagePreview } from "@/text/previews";
import { IconButton } from "@/ui/controls/IconButton";
import { IconTile } from "@/ui/controls/IconTile";
import { focusRing } from "@/ui/controls/styles";
import { useCopied } from "@/ui/use-copied";
import { handleMessageLinkClick, safeHref } from "@/widgets/message-text/links";
import { PanelRowText, panelRowStyles } from "../PanelRowButton";
import type { SharedRowProps } from "./row-props";
import { linkIn } from "./shared-items";

/** A link: leads to its message, with buttons that open and copy it. */
export function SharedLinkRow({ item: { message }, origin, onJump }: SharedRowProps) {
  const translate = useTranslate();
  const { files } = ulmera().stores;
  const words = useDerived(() => lastMessagePreview(message, { files }), [message, files]);
  const link = linkIn(message);
  // The jump button and the link buttons are siblings, as HTML allows no interactive element
  // inside a button. A press on one of them therefore doesn't jump as well.
  return (
    <div className={panelRowStyles}>
      <button
        type="button"
        onClick={onJump}
        className={`flex min-w-0 flex-1 items-center gap-3 rounded-lg text-left ${focusRing}`}
      >
        <IconTile icon={<Link />} className="size-9 rounded-lg" />
        <PanelRowText
          title={shownLink(link) || words || translate("ulmera.right.info.kindLabel.links")}
          sub={origin}
          isLink
        />
      </button>
      {link && <LinkButtons address={safeHref(link)} />}
    </div>
  );
}

/** Without what all of them begin with. */
const shownLink = (link: string | null) => link?.replace(/^https?:\/\/(?:www\.)?|\/$/gi, "");

function LinkButtons({ address }: { address: string }) {
  const translate = useTranslate();
  const { isCopied, copy } = useCopied();
  // A failed copy is told by the result, which is why it is checked here and logged.
  const copyAddress = async () => {
    if (!(await copy(address))) pageLog("web", "error", "[RightInfo] copy link failed");
  };
  return (
    <span className="flex shrink-0">
      <a
        href={address}
        target="_blank"
        rel="noopener noreferrer"
        title={translate("ulmera.right.info.openLink")}
        aria-label={translate("ulmera.right.info.openLink")}
        onClick={handleMessageLinkClick}
        className={`touchable grid size-8 place-items-center rounded-xl text-muted-foreground hover:bg-tint-hover hover:text-foreground ${focusRing}`}
      >
        <ExternalLink aria-hidden="true" className="size-4 stroke-2" />
      </a>
      <IconButton
        size="sm"
        icon={isCopied ? <Check className="text-success-text" /> : <Copy />}
        title={translate("ulmera.right.info.copyLink")}
        onClick={() => void copyAddress()}
      />
    </span>
  );
}
