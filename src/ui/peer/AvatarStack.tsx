import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type Props = {
  /** Avatars, the first one on the left. */
  children: ReactNode;
  /** How many more there are. */
  more?: number;
  className?: string;
};

/** Several people in little room: each covers the one before. */
export function AvatarStack({ children, more = 0, className }: Props) {
  return (
    <span
      data-slot="avatar-stack"
      className={cn(
        "inline-flex shrink-0 *:rounded-full *:shadow-[0_0_0_2px_var(--on)] [&>*+*]:-ml-2",
        className,
      )}
    >
      {children}
      {more > 0 && (
        <span className="relative grid h-6 min-w-6 place-items-center bg-muted px-1.5 font-semibold text-2xs tabular-nums">
          +{more}
        </span>
      )}
    </span>
  );
}
