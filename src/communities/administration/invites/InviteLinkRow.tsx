/*
 * Draws one invite link with its uses, its remaining days and buttons to copy and revoke it.
 * Invites of another kind draw nothing. Revoking is left to the parent through onRevoke; copying
 * is done here, and possible only if the invite carries its secret.
 */
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { Copy } from "lucide-react";
import { useId, useState } from "react";
import { toast } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import { inviteLink } from "@/text/share-links";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { copyText } from "@/ui/copy-text";
import { PathText } from "@/ui/PathText";
import { daysLeft } from "./link-limits";

const texts = "ulmera.settings.peer.invites";

type Props = { invite: Invite; onRevoke: () => void };

/** A link, how often it was used and how long it works. */
export function InviteLinkRow({ invite, onRevoke }: Props) {
  const translate = useTranslate();
  const id = useId();
  // Date.now is handed over uncalled, so React calls it once, at the first render. The days are
  // counted from then for as long as the row stays.
  const [now] = useState(Date.now);
  // Must stay below the hooks, which React needs in the same order at each render. It also narrows
  // the kind, so that the fields below exist.
  if (invite.kind.case !== "chatLink") return null;
  const { secret, usedCount, usageLimit } = invite.kind.value;
  const link = secret ? inviteLink(secret) : null;
  // Begun days count in full: a day and a half left gives 2. Without an expiry the stored time is
  // 0 and this is 0 too, which is why the text below first checks expiresAtMs and doesn't call
  // such a link expired.
  const days = daysLeft(Number(invite.expiresAtMs), now);
  const copy = async () => {
    // Success is told only if copyText says that it worked.
    if (link && (await copyText(link))) toast.success(translate(`${texts}.copied`));
  };
  return (
    <li className="flex min-h-14 items-center gap-2 py-2">
      <div className="min-w-0 flex-1">
        <p id={id}>
          <PathText
            path={link ?? (secret ? `+${secret}` : "···")}
            className="leading-5 sm:text-[0.8125rem]"
          />
        </p>
        <p className="text-muted-foreground text-xs">
          {usageLimit
            ? translate(`${texts}.usesOf`, { used: usedCount, limit: usageLimit })
            : translate(`${texts}.uses`, { count: usedCount })}
          {invite.expiresAtMs > 0 && " · "}
          {invite.expiresAtMs > 0 &&
            (days > 0 ? (
              translate(`${texts}.expiresIn`, { days })
            ) : (
              <span className="text-destructive-text">{translate(`${texts}.expired`)}</span>
            ))}
        </p>
      </div>
      {secret && (
        <IconButton
          icon={<Copy />}
          size="sm"
          title={translate("ulmera.settings.peer.publicLink.copy")}
          aria-describedby={id}
          onClick={() => void copy()}
        />
      )}
      <Button
        variant="ghost"
        aria-describedby={id}
        className="text-destructive-text"
        onClick={onRevoke}
      >
        {translate(`${texts}.revoke`)}
      </Button>
    </li>
  );
}
