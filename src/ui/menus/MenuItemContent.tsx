import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type MenuItemContentProps = {
  icon?: ReactNode;
  destructive?: boolean;
  /** At the end of the row: a shortcut, a badge. */
  trailing?: ReactNode;
  children: ReactNode;
};

/** The inside of a menu item: icon, a label that is cut when it's long, and what trails it. */
export function MenuItemContent({ icon, destructive, trailing, children }: MenuItemContentProps) {
  return (
    <>
      {icon && (
        <span
          className={cn(
            "contents [&_svg]:shrink-0",
            destructive ? "text-destructive-text" : "text-muted-foreground",
          )}
        >
          {icon}
        </span>
      )}
      <span className={cn("min-w-0 flex-1 truncate", destructive && "text-destructive-text")}>
        {children}
      </span>
      {trailing}
    </>
  );
}
