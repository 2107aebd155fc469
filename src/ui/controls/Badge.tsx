import type { ComponentProps } from "react";
import { countText } from "@/text/count-text";
import { cn } from "@/ui/cn";

const variants = {
  primary: "bg-primary text-primary-foreground",
  /** What concerns the user: a mention. */
  accent: "bg-accent text-accent-foreground",
  /** Muted chats, quiet facts. */
  quiet: "bg-tint-pressed text-muted-foreground",
};

type BadgeProps = ComponentProps<"span"> & {
  variant?: keyof typeof variants;
  /** It lies on a picture or an icon: smaller, and parted from it by a ring in the colour below. */
  isRinged?: boolean;
};

const ringed = [
  "h-4.5 min-w-4.5 px-1.25 text-3xs shadow-[0_0_0_2px_var(--on)]",
  "data-[variant=quiet]:bg-(--on) data-[variant=quiet]:bg-[linear-gradient(var(--tint-pressed)_0_0)]",
].join(" ");

/** A small round mark that holds a sign or a number. */
export function Badge({ variant = "primary", isRinged = false, className, ...props }: BadgeProps) {
  return (
    <span
      data-slot="badge"
      data-variant={variant}
      className={cn(
        "inline-grid h-5 min-w-5 shrink-0 place-items-center rounded-full px-1.5 font-bold text-2xs tabular-nums leading-none",
        variants[variant],
        isRinged && ringed,
        className,
      )}
      {...props}
    />
  );
}

/** How many, up to "99+"; nothing for none. */
export function CountBadge({ count, ...props }: BadgeProps & { count: number }) {
  if (count <= 0) return null;
  return <Badge {...props}>{countText(count)}</Badge>;
}
