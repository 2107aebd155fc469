import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type Props = {
  icon?: ReactNode;
  /** What the strip says, cut at its end. */
  content: ReactNode;
  /** Buttons at the end. */
  controls?: ReactNode;
  /** Only to be read, or with something to press. */
  size?: "info" | "interactive";
  className?: string;
};

/** One of the strips under the head of a chat or of the first page. */
export function HeaderStripRow({ icon, content, controls, size = "info", className }: Props) {
  return (
    <div
      data-slot="header-strip"
      className={cn(
        "@container flex items-center gap-2.5 border-border/70 border-t pr-3 pl-4",
        size === "info" ? "h-11" : "h-14",
        className,
      )}
    >
      {icon}
      <div className="flex min-w-0 flex-1 items-center gap-2.5">{content}</div>
      {controls}
    </div>
  );
}
