/*
 * Styles radix toggle buttons and lets the group set one look for its items. `ToggleGroup` puts
 * `variant` and `size` into a context, and `ToggleGroupItem` reads them from there before it falls
 * back to its own.
 */
import { ToggleGroup as Primitive } from "radix-ui";
import { type ComponentProps, createContext, useContext } from "react";
import { cn } from "@/ui/cn";
import { useFieldGroupProps } from "./Field";
import { focusRing } from "./styles";

const variants = {
  default: "hover:bg-tint-hover",
  outline: "inset-ring-1 inset-ring-border-strong hover:bg-tint-hover",
};

const sizes = {
  default: "h-8 px-3 text-sm",
  sm: "h-7 px-2.5 text-[0.8rem]",
  lg: "h-9 px-3.5 text-sm",
};

type Look = { variant?: keyof typeof variants; size?: keyof typeof sizes };

/**
 * Empty by default, so that a lookup without a group look falls through to the item's own.
 */
const LookContext = createContext<Look>({});

type GroupProps = ComponentProps<typeof Primitive.Root> &
  Look & {
    /** The gap between the items in steps of 4 px; with 0 they are joined. */
    spacing?: number;
  };

/** A row of buttons of which one or several are on. */
export function ToggleGroup({
  variant,
  size,
  spacing = 2,
  orientation = "horizontal",
  className,
  ...props
}: GroupProps) {
  // `spacing` 2 gives 2 × 0.25rem = 8px. At 0 the row gets `joined` and no `flex-wrap`. A caller's
  // `style` replaces the gap, since props come last.
  return (
    <LookContext value={{ variant, size }}>
      <Primitive.Root
        data-slot="toggle-group"
        {...useFieldGroupProps()}
        orientation={orientation}
        style={{ gap: `calc(var(--spacing, 0.25rem) * ${spacing})` }}
        className={cn(
          "flex w-fit data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch",
          spacing === 0 ? "joined" : "flex-wrap",
          className,
        )}
        {...props}
      />
    </LookContext>
  );
}

export function ToggleGroupItem({
  variant,
  size,
  className,
  ...props
}: ComponentProps<typeof Primitive.Item> & Look) {
  const group = useContext(LookContext);
  // The group wins: group `sm` with item `lg` gives `sm`. The item's own choice counts when the
  // group leaves it out, and `default` when both do. Variant and size are settled separately.
  return (
    <Primitive.Item
      data-slot="toggle-group-item"
      className={cn(
        "touchable inline-flex shrink-0 select-none items-center justify-center gap-2 whitespace-nowrap rounded-md font-semibold text-muted-foreground transition-colors duration-150 hover:text-foreground",
        "data-[state=on]:bg-muted data-[state=on]:text-foreground disabled:pointer-events-none disabled:opacity-50",
        "[&_svg]:size-4 [&_svg]:stroke-2",
        focusRing,
        variants[group.variant ?? variant ?? "default"],
        sizes[group.size ?? size ?? "default"],
        className,
      )}
      {...props}
    />
  );
}
