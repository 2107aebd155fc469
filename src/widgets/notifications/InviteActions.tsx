/*
 * Shows the buttons that answer an invitation, as words or as round icons. Who sent it decides
 * what is offered: one from somebody else can be accepted or declined, one's own only revoked.
 * Accepting goes straight to resolve, while refusing asks for confirmation first. Both share one
 * busy flag, which switches the buttons off until the answer is through.
 */
import { Check, X } from "lucide-react";
import { type MouseEvent, useState } from "react";
import { ulmera } from "@/client/current-client";
import { isFromOther, isInviteNotification } from "@/derived/notifications/kinds";
import type { NotificationRow } from "@/derived/notifications/rows";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { resolveInviteNotification } from "@/shell/notifications/answer-notification";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { isStrayClick } from "@/ui/stray-click";

type Props = {
  row: NotificationRow;
  /** The answer was given, or couldn't be. */
  onResolved?: () => void;
  /** Round buttons with icons. */
  compact?: boolean;
};

/** Answers an invitation; one's own can be taken back. */
export function InviteActions({ row, onResolved, compact = false }: Props) {
  const t = useTranslate();
  const confirm = useConfirm();
  const [isBusy, setBusy] = useState(false);
  const selfId = useValue(ulmera().stores.selfId);
  const { notification } = row;
  // Stands below the hooks, since React needs them called in the same order on every render.
  if (!isInviteNotification(notification)) return null;
  const isIncoming = isFromOther(notification, selfId);

  // onResolved comes last, after the busy flag is down, and isn't told which answer was given.
  const resolve = async (action: "accept" | "decline") => {
    setBusy(true);
    await resolveInviteNotification(notification, action);
    setBusy(false);
    onResolved?.();
  };
  // There is no question before accepting, so a stray click has to be caught here.
  const accept = (click: MouseEvent) => {
    if (!isStrayClick(click)) void resolve("accept");
  };
  // Declining and revoking differ only in their words: both send "decline". The buttons aren't
  // busy while the question is open, because the flag is first set in resolve.
  const refuse = async () => {
    const question = isIncoming ? "declineInvite" : "revokeInvite";
    const isSure = await confirm({
      title: t(`ulmera.confirm.${question}.title`),
      description: t(`ulmera.confirm.${question}.description`),
      confirmLabel: t(`ulmera.confirm.${question}.confirm`),
    });
    if (isSure) await resolve("decline");
  };
  const acceptLabel = t("ulmera.left.notifications.actions.accept");
  const refuseLabel = t(`ulmera.left.notifications.actions.${isIncoming ? "decline" : "revoke"}`);

  if (!compact) {
    return (
      <span className="flex flex-wrap gap-2">
        {isIncoming && (
          <Button size="sm" disabled={isBusy} onClick={accept}>
            {acceptLabel}
          </Button>
        )}
        <Button variant="secondary" size="sm" disabled={isBusy} onClick={() => void refuse()}>
          {refuseLabel}
        </Button>
      </span>
    );
  }
  // What both round buttons have in common; the one that accepts adds the solid variant.
  const round = { size: "sm", shape: "full", disabled: isBusy } as const;
  // For coarse pointers the direct child buttons grow to size 11, so a wrapper around one of them
  // would undo that.
  return (
    <span className="flex shrink-0 gap-1.5 pointer-coarse:[&>button]:size-11">
      {isIncoming && (
        <IconButton
          {...round}
          icon={<Check />}
          variant="solid"
          title={acceptLabel}
          onClick={accept}
        />
      )}
      <IconButton
        {...round}
        icon={<X />}
        title={refuseLabel}
        onClick={() => void refuse()}
        className="bg-tint-hover"
      />
    </span>
  );
}
