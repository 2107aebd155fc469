import { Tooltip as Primitive } from "radix-ui";
import type { ComponentProps, FocusEvent, ReactNode } from "react";
import { cn } from "@/ui/cn";

/** Stands once around the whole page. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <Primitive.Provider delayDuration={500} skipDelayDuration={250}>
      {children}
    </Primitive.Provider>
  );
}

export type TooltipProps = {
  /** The text of the bubble; without one the child stands alone. */
  label?: ReactNode;
  side?: "top" | "bottom" | "left" | "right";
  /** The one element that the bubble explains. */
  children: ReactNode;
};

/** Explains its child in a bubble, on hover and on keyboard focus. */
export function Tooltip({ label, side, children }: TooltipProps) {
  if (!label) return children;
  return (
    <Primitive.Root>
      <Primitive.Trigger asChild onFocus={keepClosedUnlessWalking}>
        {children}
      </Primitive.Trigger>
      <TooltipContent side={side}>{label}</TooltipContent>
    </Primitive.Root>
  );
}

/** The last key was one with which people go to the next control. */
let isWalking = false;
const walkingKeys = ["Tab", "ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight", "Home", "End"];
if (typeof window !== "undefined") {
  const noteKey = ({ key }: KeyboardEvent) => {
    isWalking = walkingKeys.includes(key);
  };
  window.addEventListener("keydown", noteKey, true);
}

/**
 * The focus that a closing menu or question gives back, or that an opening dialog moves here, must not
 * open the bubble: it would take the next Escape.
 */
function keepClosedUnlessWalking(event: FocusEvent<HTMLElement>) {
  if (!isWalking || !event.currentTarget.matches(":focus-visible")) event.preventDefault();
}

export function TooltipContent({
  className,
  sideOffset = 0,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          // Above every overlay: the button that it explains may lie in any of them.
          "z-(--level-toast) inline-flex w-fit max-w-80 select-none items-center gap-2 rounded-md bg-foreground px-3 py-2 text-background text-xs has-data-[slot=kbd]:pr-1.5",
          "popup-motion",
          className,
        )}
        {...props}
      >
        {children}
        <Primitive.Arrow asChild>
          <span className="size-2.5 -translate-y-1/2 rotate-45 rounded-[2px] bg-foreground" />
        </Primitive.Arrow>
      </Primitive.Content>
    </Primitive.Portal>
  );
}
