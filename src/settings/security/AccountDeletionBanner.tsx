/*
 * Shows when the account will be deleted, with a button that leads to the security settings, and
 * draws nothing while no deletion is scheduled. The state is the shared accountDeletion value. The
 * banner asks for it to be refreshed when the page becomes visible again and redraws when it
 * changes.
 */
import { useEffect } from "react";
import { useTranslate } from "@/i18n/i18n";
import {
  accountDeletion,
  isDeletionScheduled,
  refreshAccountDeletion,
} from "@/identity/account-deletion";
import { useValue } from "@/lib/store/hooks";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import { formatDateTime } from "@/text/dates";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";

/** Reminds of the day on which the account goes, for as long as it can be kept. */
export function AccountDeletionBanner({ className }: { className?: string }) {
  const translate = useTranslate();
  const status = useValue(accountDeletion);
  useEffect(() => {
    // Nobody tells this device what the user has decided on another one.
    const refresh = () => {
      // The event also fires when the page is hidden, where asking would be of no use.
      if (document.visibilityState === "visible") void refreshAccountDeletion();
    };
    document.addEventListener("visibilitychange", refresh);
    return () => document.removeEventListener("visibilitychange", refresh);
  }, []);
  // Comes after the effect, so the listener runs even while nothing is shown. A deletion scheduled
  // elsewhere can thus bring the banner up when the user returns.
  if (!isDeletionScheduled(status)) return null;
  const datetime = formatDateTime(Date.parse(status?.delete_at ?? ""));
  return (
    <div
      role="status"
      className={cn(
        "flex items-center gap-3 rounded-xl bg-destructive-soft py-2 pr-2 pl-3 text-sm",
        className,
      )}
    >
      <p className="min-w-0 flex-1">
        {translate("ulmera.accountDeletion.banner.scheduled", { datetime })}
      </p>
      <Button variant="outline" size="sm" onClick={() => setSettingsOpen(true, "security")}>
        {translate("ulmera.accountDeletion.banner.manage")}
      </Button>
    </div>
  );
}
