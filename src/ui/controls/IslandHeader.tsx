import type { MouseEvent, ReactNode } from "react";
import { cn } from "@/ui/cn";
import { Island } from "./Island";

type Props = {
  /** On an island over the content; else a plain block. */
  floating: boolean;
  /** What stands under the row, on the same surface. */
  below?: ReactNode;
  shimmer?: boolean;
  /** The classes of the island's background. */
  surface?: string;
  /** Makes the row a button. Buttons and links inside it keep their clicks to themselves. */
  onRowClick?: () => void;
  /** Says what the row's button does. */
  rowLabel?: string;
  className?: string;
  rowClassName?: string;
  children: ReactNode;
};

/** The head of a column or panel: a row of 64 px and what belongs under it. */
export function IslandHeader({
  floating,
  below,
  shimmer,
  surface,
  onRowClick,
  rowLabel,
  className,
  rowClassName,
  children,
}: Props) {
  const handleClick = (event: MouseEvent<HTMLElement>) => {
    if (!isInnerControl(event)) onRowClick?.();
  };
  const row = (
    // biome-ignore lint/a11y/noStaticElementInteractions: only widens the button inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: Enter and Space press the button inside
    <div
      data-slot="island-header-row"
      onClick={onRowClick && handleClick}
      className={cn(
        "relative isolate flex h-16 items-center gap-2",
        floating ? "px-2" : "px-4",
        onRowClick && "cursor-pointer",
        rowClassName,
      )}
    >
      {onRowClick && (
        // Behind the content, not around it: a button can't hold the row's other buttons.
        <button
          type="button"
          data-row-button
          aria-label={rowLabel}
          className="-z-1 absolute inset-0 rounded-2xl focus-visible:inset-ring-2 focus-visible:inset-ring-ring"
        />
      )}
      {children}
    </div>
  );
  if (!floating) {
    return (
      <div data-slot="island-header" className={className}>
        {row}
        {below}
      </div>
    );
  }
  return (
    <div data-slot="island-header" className={cn("p-(--island-pad)", className)}>
      <Island shimmer={shimmer} surface={surface} innerClassName="p-0">
        {row}
        {below}
      </Island>
    </div>
  );
}

/** Whether a click belongs to another control of the row, or to a popup that such a one opened. */
function isInnerControl({ target, currentTarget }: MouseEvent<HTMLElement>): boolean {
  if (!(target instanceof Element) || !currentTarget.contains(target)) return true;
  const control = target.closest("button, a, input, textarea, select, [role=button]");
  return (
    control !== null && currentTarget.contains(control) && !control.matches("[data-row-button]")
  );
}
