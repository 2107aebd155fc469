/*
 * Draws one entry of the settings navigation as a button, either for a list beside its page or as
 * a tall row with a chevron. An entry still to come is disabled, loses its badge and chevron, and
 * is wrapped with a translated label. The caller's props are spread last, so they win over the
 * type, the disabled state and aria-current set here, whereas className is merged with the classes
 * of the button.
 */
import { ChevronRight } from "lucide-react";
import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { focusRing } from "@/ui/controls/styles";
import { ComingSoonItem } from "./ComingSoon";
import type { SettingsNavEntry } from "./nav-entry";

type Props = ComponentProps<"button"> & {
  entry: SettingsNavEntry;
  /** Its page stands beside the list. */
  active?: boolean;
  /** A tall row of a list that gives way to the page. */
  isRow?: boolean;
};

/** An entry of the navigation. */
export function NavButton({ entry, active = false, isRow = false, className, ...props }: Props) {
  const translate = useTranslate();
  // An entry that leaves these out can be chosen, isn't destructive and counts 0. When active, a
  // destructive entry keeps its own text colour on a soft background, where others take the
  // primary colours.
  const { label, icon: Icon, comingSoon = false, destructive = false, badge = 0 } = entry;
  return (
    <ComingSoonItem active={comingSoon} label={translate("ulmera.common.comingSoon")}>
      <button
        type="button"
        data-slot="settings-nav-entry"
        aria-current={active ? "page" : undefined}
        disabled={comingSoon}
        className={cn(
          "flex w-full min-w-0 items-center gap-3 px-3 text-left font-semibold transition-colors duration-150 [&>svg]:size-5 [&>svg]:shrink-0",
          isRow ? "h-13 rounded-xl text-base" : "h-10 rounded-lg text-sm",
          !comingSoon && !active && "hover:bg-tint-hover active:bg-tint-pressed",
          destructive ? "text-destructive-text" : "[&>svg]:text-muted-foreground",
          active &&
            (destructive
              ? "bg-destructive-soft"
              : "bg-primary text-primary-foreground [&>svg]:text-inherit"),
          comingSoon && "text-muted-foreground",
          focusRing,
          className,
        )}
        {...props}
      >
        {Icon && <Icon />}
        <span className="flex-1 truncate">{label}</span>
        {!comingSoon && (
          <CountBadge
            count={badge}
            className={active ? "bg-primary-foreground text-primary" : undefined}
          />
        )}
        {isRow && !comingSoon && <ChevronRight />}
      </button>
    </ComingSoonItem>
  );
}
