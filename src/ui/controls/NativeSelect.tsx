/*
 * Renders a real `<select>` inside a div that carries the chevron, the width and the dimming.
 * `className` therefore lands on the wrapper, while the other props reach the select.
 */
import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldStyles, fieldText } from "./styles";

/**
 * The native numeric `size` is taken out because the name stands for a key of `sizes` here.
 */
type Props = Omit<ComponentProps<"select">, "size"> & { size?: keyof typeof sizes };

const sizes = {
  sm: `h-7 in-data-sheet:h-11 rounded-md pl-2.5 ${fieldText}`,
  default: `h-8 in-data-sheet:h-11 rounded-md pl-2.5 ${fieldText}`,
  /** As tall as the fields of forms that stand alone, and as wide. */
  lg: "h-12 rounded-xl pl-3.5 text-base",
};

/** The platform's own list, in the frame of our fields. */
export function NativeSelect({ size = "default", className, ...props }: Props) {
  // The wrapper dims to 50% when the select is disabled; the select itself stays at 100%, or it
  // would end up at 25%. The icon lets clicks through to the select.
  return (
    <div
      data-slot="native-select-wrapper"
      className={cn(
        "relative has-disabled:opacity-50",
        size === "lg" ? "w-full" : "w-fit",
        className,
      )}
    >
      <select
        data-slot="native-select"
        data-size={size}
        {...useFieldProps()}
        {...props}
        className={cn(
          "appearance-none truncate pr-8 disabled:opacity-100 [&_option]:bg-popover [&_option]:text-popover-foreground",
          fieldStyles,
          sizes[size],
        )}
      />
      <ChevronDown
        aria-hidden="true"
        data-slot="native-select-icon"
        className="-translate-y-1/2 pointer-events-none absolute top-1/2 right-2.5 size-4 text-muted-foreground"
      />
    </div>
  );
}
