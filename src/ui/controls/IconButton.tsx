import { type ReactNode, useId } from "react";
import { cn } from "@/ui/cn";
import { InteractiveButton, type InteractiveButtonProps } from "./InteractiveButton";
import { Spinner } from "./Spinner";
import { AVATAR_SIZE_CLASSES, type Size } from "./size-scale";
import { Tooltip, type TooltipProps } from "./Tooltip";

const variants = {
  ghost: "text-muted-foreground hover:bg-tint-hover hover:text-foreground active:bg-tint-pressed",
  accent: "text-accent hover:bg-tint-hover active:bg-tint-pressed",
  danger: "text-destructive-text hover:bg-tint-hover active:bg-tint-pressed",
  solid: "bg-primary text-primary-foreground hover:bg-primary-hover active:bg-primary-active",
  /** On pictures and video. */
  overlay: "bg-overlay/55 text-overlay-foreground hover:bg-overlay/70 active:bg-overlay/80",
  bare: "",
};

const shapes = { lg: "rounded-lg", xl: "rounded-xl", full: "rounded-full" };

export type IconButtonProps = Omit<InteractiveButtonProps, "title"> & {
  icon: ReactNode;
  size?: Size;
  variant?: keyof typeof variants;
  shape?: keyof typeof shapes;
  /** Switched on: highlighted, whatever the variant. */
  active?: boolean;
  /** A spinning ring replaces the icon; the button can still be pressed. */
  loading?: boolean;
  /** The text of the tooltip and, without an `aria-label`, the button's name. */
  title?: string;
  tooltipSide?: TooltipProps["side"];
  /** A count or a dot at the upper corner. */
  badge?: ReactNode;
};

export function IconButton({
  icon,
  size = "md",
  variant = "ghost",
  shape = "xl",
  active = false,
  loading = false,
  title,
  tooltipSide,
  badge,
  effect = "none",
  className,
  ...props
}: IconButtonProps) {
  const { box, icon: iconSize } = AVATAR_SIZE_CLASSES[size];
  const badgeId = useId();
  return (
    <Tooltip label={title} side={tooltipSide}>
      <InteractiveButton
        data-slot="icon-button"
        aria-label={title}
        // Its name hides what stands in it.
        {...(badge && { "aria-describedby": badgeId })}
        aria-busy={loading || undefined}
        {...props}
        effect={effect}
        className={cn(
          "touchable relative inline-grid shrink-0 select-none place-items-center [&_svg]:pointer-events-none",
          "transition-[background-color,color,scale] duration-150",
          effect === "none" && "active:scale-95",
          box,
          iconSize,
          shapes[shape],
          active ? "bg-primary-soft text-primary-soft-foreground" : variants[variant],
          className,
        )}
      >
        {loading ? <Spinner /> : icon}
        {badge && (
          <span id={badgeId} className="absolute top-px right-0">
            {badge}
          </span>
        )}
      </InteractiveButton>
    </Tooltip>
  );
}
