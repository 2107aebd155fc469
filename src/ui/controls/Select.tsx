/*
 * Builds a styled select from the radix primitives. `Select` holds the value and the open state;
 * `SelectTrigger`, with `SelectValue` inside, shows the choice, and `SelectContent` lists the
 * `SelectItem`s in a portal between two scroll buttons.
 */
import { Check, ChevronDown, ChevronUp } from "lucide-react";
import { Select as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { popupSurface } from "@/ui/menus/styles";
import { OverlayLayer, useOverlayLevel } from "@/ui/overlays/overlay-level";
import { useFieldProps } from "./Field";
import { fieldSizes, fieldStyles } from "./styles";

/** A field whose value is chosen from a list. */
export const Select = Primitive.Root;
export const SelectValue = Primitive.Value;

/**
 * `default` is the tall one here: 48px high, with the `lg` look of `fieldSizes`.
 */
type TriggerProps = ComponentProps<typeof Primitive.Trigger> & { size?: "default" | "sm" };

export function SelectTrigger({ size = "default", className, children, ...props }: TriggerProps) {
  // A caller's props win over those of the field. `[&>span]:truncate` cuts a long value short, and
  // the chevron turns by reading the trigger's `data-state` through `group/trigger`.
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      data-size={size}
      {...useFieldProps()}
      className={cn(
        "group/trigger flex cursor-pointer items-center justify-between gap-2 [&>span]:truncate",
        fieldStyles,
        "hover:inset-ring-primary-hover active:inset-ring-primary-active data-placeholder:text-muted-foreground",
        size === "sm"
          ? "h-9 in-data-sheet:h-11 rounded-md px-2.5 text-sm"
          : cn("h-12", fieldSizes.lg),
        className,
      )}
      {...props}
    >
      {children}
      <ChevronDown
        aria-hidden="true"
        className="size-5 shrink-0 text-muted-foreground transition-transform duration-150 group-data-[state=open]/trigger:rotate-180"
      />
    </Primitive.Trigger>
  );
}

export function SelectContent({
  position = "item-aligned",
  align = "center",
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  // Used twice below, as the z-index of the list and for the `OverlayLayer` around its children,
  // so that both name the same level.
  const level = useOverlayLevel("popup");
  // Offset, align and collision padding take effect in `popper` position; `item-aligned` lays the
  // list over the trigger instead. The height limit is tied to `popper` because radix sets that
  // variable there. A caller's `style` replaces the one with the z-index.
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="select-content"
        position={position}
        align={align}
        sideOffset={4}
        collisionPadding={8}
        style={{ zIndex: level }}
        className={cn(
          "relative min-w-(--radix-select-trigger-width) overflow-hidden",
          popupSurface,
          position === "popper" && "popup-motion max-h-(--radix-select-content-available-height)",
          className,
        )}
        {...props}
      >
        <OverlayLayer level={level}>
          <SelectScrollUpButton />
          <Primitive.Viewport className="p-1.5">{children}</Primitive.Viewport>
          <SelectScrollDownButton />
        </OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export function SelectItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Item>) {
  // Radix shows what is in `ItemText` in the trigger once the item is chosen, so the check stays
  // outside it. The check takes 32px from the right edge (12 + 20), within the 40px that `pr-10`
  // keeps free.
  return (
    <Primitive.Item
      data-slot="select-item"
      className={cn(
        "relative flex min-h-12 cursor-pointer select-none items-center gap-2 rounded-sm py-2 pr-10 pl-3 text-base outline-hidden data-disabled:pointer-events-none data-highlighted:bg-tint-pressed data-disabled:opacity-50",
        className,
      )}
      {...props}
    >
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute right-3">
        <Check aria-hidden="true" className="size-5 text-primary-text" />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  );
}

const scrollButton = "flex h-7 cursor-default items-center justify-center text-muted-foreground";

export function SelectScrollUpButton({
  className,
  ...props
}: ComponentProps<typeof Primitive.ScrollUpButton>) {
  // Radix renders this only while there is something to scroll to above.
  return (
    <Primitive.ScrollUpButton
      data-slot="select-scroll-up-button"
      className={cn(scrollButton, className)}
      {...props}
    >
      <ChevronUp className="size-4" />
    </Primitive.ScrollUpButton>
  );
}

export function SelectScrollDownButton({
  className,
  ...props
}: ComponentProps<typeof Primitive.ScrollDownButton>) {
  // Likewise for the lower end: gone once the list is scrolled to its bottom.
  return (
    <Primitive.ScrollDownButton
      data-slot="select-scroll-down-button"
      className={cn(scrollButton, className)}
      {...props}
    >
      <ChevronDown className="size-4" />
    </Primitive.ScrollDownButton>
  );
}
