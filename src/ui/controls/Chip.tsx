import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "./styles";

type Props = ComponentProps<"button"> & {
  /** The chosen tab or filter. */
  active?: boolean;
  /** A number behind the label. */
  count?: number;
};

/** A tab of a folder or panel, or a filter: small, quiet and tinted while chosen. */
export function Chip({ active = false, count, className, children, ...props }: Props) {
  return (
    <button
      type="button"
      data-slot="chip"
      className={cn(
        "touchable inline-flex h-8 shrink-0 select-none items-center gap-1.5 whitespace-nowrap rounded-md px-2.5 font-semibold text-sm transition-colors duration-150 active:scale-97 disabled:pointer-events-none disabled:opacity-50 [&_svg]:size-4 [&_svg]:stroke-2",
        active
          ? "bg-primary-soft text-primary-soft-foreground"
          : "text-muted-foreground hover:bg-tint-hover hover:text-foreground",
        focusRing,
        className,
      )}
      {...props}
    >
      {children}
      {count !== undefined && count > 0 && <span className="text-xs tabular-nums">{count}</span>}
    </button>
  );
}
