import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";

/** Buttons of the control bar that belong together, joined into one island. */
export const BarGroup = ({ className, ...props }: ComponentProps<"div">) => (
  <div
    className={cn(
      "floating-island pointer-events-auto flex max-w-full [--on:hsl(var(--island))]",
      className,
    )}
    {...props}
  />
);

const tones = {
  plain: "text-foreground",
  /** What belongs to the button before it. */
  quiet: "text-muted-foreground",
  /** A device that is switched off. */
  off: "text-destructive-text hover:text-destructive-text",
  /** Open or running. */
  on: "bg-primary-soft text-primary-soft-foreground hover:bg-primary-soft hover:text-primary-soft-foreground",
  /** Waits for others to see it. */
  raised: "bg-accent/14 text-accent hover:bg-accent/20 hover:text-accent",
  end: "bg-destructive text-destructive-foreground hover:bg-destructive hover:text-destructive-foreground hover:brightness-108",
};

export type BarTone = keyof typeof tones;

type Props = ComponentProps<typeof IconButton> & {
  tone?: BarTone;
  /** An arrow that opens a menu: not as wide. */
  isArrow?: boolean;
};

/** A button of the control bar; one that opens something is highlighted while that is open. */
export function BarButton({ tone = "plain", isArrow = false, className, ...props }: Props) {
  return (
    <IconButton
      tooltipSide="top"
      {...props}
      className={cn(
        // On a narrow phone with large text all of them are there, a little narrower.
        "size-14 min-w-0 shrink rounded-none first:rounded-l-2xl last:rounded-r-2xl focus-visible:z-1 focus-visible:rounded-2xl active:scale-100 [&_svg]:size-5.5",
        isArrow && "w-9 [&_svg]:size-4",
        tones[tone],
        "data-[state=open]:bg-primary-soft data-[state=open]:text-primary-soft-foreground",
        className,
      )}
    />
  );
}
