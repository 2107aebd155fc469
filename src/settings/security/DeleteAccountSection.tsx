/*
 * Shows whether the account is to be deleted and opens the dialog that asks for it or takes it
 * back. The status comes from the accountDeletion store, which this section follows for as long as
 * it is mounted, while the dialog's form reads it once at each opening. Both buttons open the same
 * dialog, and the form inside picks the case for itself.
 */
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import {
  accountDeletion,
  daysUntil,
  isDeletionScheduled,
  refreshAccountDeletion,
} from "@/identity/account-deletion";
import { useValue } from "@/lib/store/hooks";
import { formatLongDateTime } from "@/text/dates";
import { Button } from "@/ui/controls/Button";
import { AccountDeletionDialog } from "./AccountDeletionDialog";
import { QuietLine, SecuritySection } from "./SecuritySection";

const texts = "ulmera.settings.security.deleteAccount.";

export function DeleteAccountSection() {
  const translate = useTranslate();
  const status = useValue(accountDeletion);
  const [isOpen, setOpen] = useState(false);
  // Runs on mount and not with later renders. The promise isn't read here, as the section shows
  // whatever the store holds.
  useEffect(() => {
    // It may have been out of reach when the page started, or changed on another device since.
    void refreshAccountDeletion();
  }, []);
  // One of three views appears. Without a status there is only a quiet line and no button, a
  // scheduled deletion shows its date and the way to cancel, and any other status offers the
  // request, with an extra line if it is "cancelled".
  return (
    <SecuritySection
      title={translate(`${texts}title`)}
      description={translate(`${texts}description`)}
    >
      {!status && <QuietLine>{translate(`${texts}unavailable`)}</QuietLine>}
      {status && isDeletionScheduled(status) && (
        <div className="flex flex-col items-start gap-3 rounded-2xl bg-destructive-soft p-4 text-sm">
          <div>
            <p className="font-semibold text-destructive-text">
              {translate(`${texts}scheduledTitle`)}
            </p>
            <p>
              {translate(`${texts}scheduledAt`, {
                datetime: formatLongDateTime(Date.parse(status.delete_at ?? "")),
              })}{" "}
              <DaysLeft days={daysUntil(status.delete_at)} />
            </p>
          </div>
          <Button variant="outline" onClick={() => setOpen(true)}>
            {translate(`${texts}openCancel`)}
          </Button>
        </div>
      )}
      {status && !isDeletionScheduled(status) && (
        <div className="flex flex-col items-start gap-3">
          {status.status === "cancelled" && <QuietLine>{translate(`${texts}cancelled`)}</QuietLine>}
          {/* Only the last step is filled with red. */}
          <Button variant="outline" onClick={() => setOpen(true)} className="text-destructive-text">
            {translate(`${texts}open`)}
          </Button>
        </div>
      )}
      <AccountDeletionDialog open={isOpen} onOpenChange={setOpen} />
    </SecuritySection>
  );
}

/**
 * Zero has a sentence of its own, and other numbers go into the text as count: 0 gives lastDay, 3
 * gives daysLeft with 3.
 */
function DaysLeft({ days }: { days: number }) {
  const translate = useTranslate();
  if (days === 0) return translate(`${texts}lastDay`);
  return translate(`${texts}daysLeft`, { count: days });
}
