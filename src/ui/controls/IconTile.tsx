/*
 * Centres an icon on a coloured shape, taking the box and the icon's size from one entry of the
 * shared scale, so that the two stay in proportion.
 */
import type { ComponentProps, ReactNode } from "react";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES, type Size } from "./size-scale";

/**
 * Each entry sets background and text colour together; an icon drawn in currentColor follows the
 * latter.
 */
const variants = {
  muted: "bg-tint-hover text-muted-foreground",
  primary: "bg-primary-soft text-primary-soft-foreground",
  accent: "bg-accent/15 text-accent",
  solid: "bg-primary text-primary-foreground",
};

type Props = ComponentProps<"span"> & {
  icon: ReactNode;
  size?: Size;
  shape?: "rounded" | "circle";
  variant?: keyof typeof variants;
};

/** An icon on a tinted square or circle. */
export function IconTile({
  icon,
  size = "sm",
  shape = "rounded",
  variant = "muted",
  className,
  ...props
}: Props) {
  // The icon is the span's only content: children passed in the props are overridden by it.
  return (
    <span
      data-slot="icon-tile"
      className={cn(
        "inline-grid shrink-0 place-items-center",
        AVATAR_SIZE_CLASSES[size].box,
        AVATAR_SIZE_CLASSES[size].icon,
        shape === "circle" ? "rounded-full" : "rounded-xl",
        variants[variant],
        className,
      )}
      {...props}
    >
      {icon}
    </span>
  );
}
