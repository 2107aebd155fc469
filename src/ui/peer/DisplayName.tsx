/*
 * Shows a person's name, cut off when room is short, and behind it a badge if the user is
 * verified.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useTranslate } from "@/i18n/i18n";
import { displayName } from "@/text/names";
import { cn } from "@/ui/cn";
import { VerifiedBadge } from "./VerifiedBadge";

type Props = {
  /**
   * Without a user there is no badge, and the name is whatever displayName gives for nobody.
   */
  user: User | null | undefined;
  className?: string;
  /**
   * Left out, it falls to the badge's own default, "sm".
   */
  badgeSize?: "sm" | "md";
  badgeClassName?: string;
};

/** The name of a person on one line, with the mark of verified ones. */
export function DisplayName({ user, className, badgeSize, badgeClassName }: Props) {
  const translate = useTranslate();
  return (
    <span data-slot="display-name" className={cn("flex min-w-0 items-center gap-1", className)}>
      <span className="truncate">{displayName(user)}</span>
      {user?.verified && (
        <VerifiedBadge
          size={badgeSize}
          title={translate("ulmera.common.verifiedUser")}
          className={badgeClassName}
        />
      )}
    </span>
  );
}
