/*
 * Shows a button with the count of unread news that opens the news dialog, provided such a dialog
 * is registered.
 */
import { Newspaper } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { addressDialogs, openAddressDialog } from "@/shell/routes/address-dialogs";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { focusRing } from "@/ui/controls/styles";

/**
 * One key serves both the check for the dialog and its opening, so the two can't drift apart. It
 * has to equal the key under which the dialog is registered.
 */
const dialog = "newsList";

/** Opens the list of news, once there is one. */
export function NewsButton() {
  const translate = useTranslate();
  const unread = useValue(ulmera().stores.newsUnread);
  // Must stay below the hooks: React needs the same hooks on each render, even when nothing is
  // drawn.
  if (!addressDialogs().some(({ key }) => key === dialog)) return null;
  return (
    <button
      type="button"
      onClick={() => openAddressDialog(dialog)}
      className={cn(
        "flex h-12 w-full items-center gap-3 rounded-2xl bg-tint-rest px-4 text-left font-semibold hover:bg-tint-hover",
        focusRing,
      )}
    >
      <Newspaper aria-hidden="true" className="size-4 stroke-2" />
      <span className="flex-1 truncate">{translate("ulmera.app.news.title")}</span>
      <CountBadge count={unread} className="bg-success text-success-foreground" />
    </button>
  );
}
