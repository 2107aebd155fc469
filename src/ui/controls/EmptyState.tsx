import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type Props = {
  icon: ReactNode;
  /** What is empty. */
  title: ReactNode;
  /** How to fill it. */
  hint?: ReactNode;
  className?: string;
};

/** Stands where a list has nothing to show. */
export function EmptyState({ icon, title, hint, className }: Props) {
  return (
    <div
      data-slot="empty-state"
      className={cn(
        "flex flex-col items-center px-6 py-7 text-center text-muted-foreground text-sm [&>svg]:size-6",
        className,
      )}
    >
      {icon}
      <p className="mt-3 text-balance font-semibold text-foreground">{title}</p>
      {hint && <p className="mt-0.5 max-w-60 text-balance">{hint}</p>}
    </div>
  );
}
