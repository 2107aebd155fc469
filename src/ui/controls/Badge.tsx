import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

const variants = {
  primary: "bg-primary text-primary-foreground",
  /** What concerns the user: a mention. */
  accent: "bg-accent text-accent-foreground",
  /** Muted chats, quiet facts. */
  quiet: "bg-tint-pressed text-muted-foreground",
};

type BadgeProps = ComponentProps<"span"> & { variant?: keyof typeof variants };

/** A small round mark that holds a sign or a number. */
export function Badge({ variant = "primary", className, ...props }: BadgeProps) {
  return (
    <span
      data-slot="badge"
      className={cn(
        "inline-grid h-5 min-w-5 shrink-0 place-items-center rounded-full px-1.5 font-bold text-2xs tabular-nums leading-none",
        variants[variant],
        className,
      )}
      {...props}
    />
  );
}

/** How many, up to "99+"; nothing for none. */
export function CountBadge({ count, ...props }: BadgeProps & { count: number }) {
  if (count <= 0) return null;
  return <Badge {...props}>{count > 99 ? "99+" : count}</Badge>;
}
