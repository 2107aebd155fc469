/*
 * Follows `friendInviteQuota` and shows its number; while that is still null, the text is given a
 * count of 0.
 */
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { friendInviteQuota } from "./friend-invites";

/** How many more people the user may invite. */
export function InvitesLeft() {
  const t = useTranslate();
  const { remaining } = useValue(friendInviteQuota);
  return (
    <span className="text-muted-foreground text-xs">
      {t("ulmera.invite.remaining", { count: remaining ?? 0 })}
    </span>
  );
}
