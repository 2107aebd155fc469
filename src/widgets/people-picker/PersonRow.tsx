/*
 * Draws one person with avatar, name, a second line and, where several can be chosen, a round
 * mark. The same content gets one of two shells: a plain span, which can stand inside a button of
 * the caller's, or a button of its own when onClick is given. PeoplePicker uses the first for
 * candidates and the second for those selected already.
 */
import type { User, UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { Check } from "lucide-react";
import type { MouseEventHandler } from "react";
import { useTranslate } from "@/i18n/i18n";
import { userLabel } from "@/text/names";
import { cn } from "@/ui/cn";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

type Props = {
  user: User;
  /**
   * Used here only to say that the user has blocked this person; whether they can be chosen comes
   * through isAllowed.
   */
  relation?: UserRelation;
  /** Without it the person can't be chosen. */
  isAllowed?: boolean;
  /** Stands in place of the handle. */
  reason?: string | null;
  /** Several can be chosen: a mark says which. */
  isMulti?: boolean;
  /**
   * Shows only together with isMulti, since the mark isn't drawn without it.
   */
  isSelected?: boolean;
  /** Makes it a button that takes the person out again. */
  onClick?: MouseEventHandler;
};

export function PersonRow({
  user,
  relation,
  isAllowed = true,
  reason,
  isMulti = false,
  isSelected = false,
  onClick,
}: Props) {
  const t = useTranslate();
  // Set on the avatar, the name and the mark one by one, so that the second line, which may give
  // the reason, stays at full strength.
  const faded = !isAllowed && "opacity-50";
  // An empty reason falls back to the handle; without a handle either, the line is left out.
  const secondLine = reason || (user.handle && `@${user.handle}`);
  const row = (
    <>
      <span className={cn("flex", faded)}>
        <UserAvatar user={user} size="sm" showPresence />
      </span>
      <span className="flex min-w-0 flex-1 flex-col">
        <span className={cn("flex items-center gap-1.5", faded)}>
          <DisplayName user={user} className="font-semibold max-sm:text-base" />
          {relation?.blockedByMe && (
            <span className="shrink-0 text-destructive-text text-xs">
              {t("ulmera.people.blockedByYou")}
            </span>
          )}
        </span>
        {secondLine && <span className="truncate text-muted-foreground text-xs">{secondLine}</span>}
      </span>
      {isMulti && (
        <span
          className={cn(
            "grid size-5 shrink-0 place-items-center rounded-full",
            isSelected
              ? "bg-primary text-primary-foreground"
              : "inset-ring-[1.5px] inset-ring-input",
            faded,
          )}
        >
          {isSelected && <Check aria-hidden="true" className="size-3 stroke-3" />}
        </span>
      )}
    </>
  );
  // Shared by both shells, so that a person takes up the same room in the list and among the
  // selected. The height belongs with rowHeight in PeoplePicker.
  const layout = "flex h-13 w-full items-center gap-3 px-2 text-left max-sm:h-14";
  // It has to be a span here: PeoplePicker wraps it in a button, and HTML doesn't allow a button
  // within another.
  if (!onClick) return <span className={layout}>{row}</span>;
  // The aria-label replaces the content as the button's name, so a screen reader announces the
  // removal along with the person's name.
  return (
    <button
      type="button"
      aria-label={t("ulmera.common.actions.remove", { name: userLabel(user) })}
      onClick={onClick}
      className={cn(
        layout,
        // Inside: the list that it stands in would cut it.
        "rounded-xl outline-hidden hover:bg-tint-hover focus-visible:inset-ring-2 focus-visible:inset-ring-ring",
      )}
    >
      {row}
    </button>
  );
}
