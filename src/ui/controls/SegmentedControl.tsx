import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { useFieldGroupProps } from "./Field";
import { focusRing } from "./styles";

type Props<Value extends string> = {
  value: Value;
  options: readonly { value: Value; label: ReactNode }[];
  /** Also called with the value that is already chosen. */
  onChange: (value: Value) => void;
  disabled?: boolean;
  "aria-label"?: string;
  className?: string;
};

/** A row of equally wide buttons of which one is chosen. */
export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  disabled,
  className,
  ...props
}: Props<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div
      role="group"
      data-slot="segmented-control"
      {...useFieldGroupProps()}
      className={cn(
        "inline-grid auto-cols-fr grid-flow-col rounded-md bg-tint-hover p-0.5 has-disabled:opacity-50",
        className,
      )}
      {...props}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          disabled={disabled}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={cn(
            "h-7 truncate rounded-sm px-3 in-data-sheet:h-10 font-semibold text-[0.8125rem] text-muted-foreground transition-colors duration-150 hover:text-foreground",
            "aria-pressed:bg-popover aria-pressed:text-foreground aria-pressed:not-focus-visible:shadow-[var(--hairline),0_1px_2px_hsl(var(--overlay)/0.2)]",
            focusRing,
          )}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
