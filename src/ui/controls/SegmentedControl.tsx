import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { useFieldGroupProps } from "./Field";
import { focusRing } from "./styles";

type Props<Value extends string> = {
  value: Value;
  options: readonly { value: Value; label: ReactNode; disabled?: boolean }[];
  /** Also called with the value that is already chosen. */
  onChange: (value: Value) => void;
  disabled?: boolean;
  /** "soft" where several stand below each other: a choice reads like a switch then. */
  highlight?: "plain" | "soft";
  "aria-label"?: string;
  className?: string;
};

const highlights = {
  plain: {
    under: "bg-popover shadow-[var(--hairline),0_1px_2px_hsl(var(--overlay)/0.2)]",
    text: "aria-pressed:text-foreground",
  },
  soft: { under: "bg-primary-soft", text: "aria-pressed:text-primary-soft-foreground" },
};

/** A spring that comes to rest without a bounce: stiffness 480, damping 38, mass 0.7. */
const glide =
  "linear(0, 0.138, 0.369, 0.571, 0.721, 0.822, 0.889, 0.931, 0.958, 0.974, 0.984, 0.99, 1)";

/** A row of equally wide buttons of which one is chosen. */
export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  disabled,
  highlight = "plain",
  className,
  ...props
}: Props<Value>) {
  const chosen = options.findIndex((option) => option.value === value);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div
      role="group"
      data-slot="segmented-control"
      {...useFieldGroupProps()}
      className={cn(
        "relative inline-grid auto-cols-fr grid-flow-col rounded-md bg-tint-hover p-0.5",
        disabled && "opacity-50",
        className,
      )}
      {...props}
    >
      {chosen >= 0 && (
        // Glides to what is chosen.
        <span
          aria-hidden="true"
          className={cn(
            "absolute inset-y-0.5 left-0.5 rounded-sm duration-300 motion-safe:transition-transform",
            highlights[highlight].under,
          )}
          style={{
            width: `calc((100% - 0.25rem) / ${options.length})`,
            transform: `translateX(${chosen * 100}%)`,
            transitionTimingFunction: glide,
          }}
        />
      )}
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          disabled={disabled || option.disabled}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={cn(
            "relative min-h-7 min-w-0 hyphens-auto break-words rounded-sm px-3 font-semibold text-[0.8125rem] text-muted-foreground leading-4 transition-colors duration-150 hover:text-foreground",
            option.disabled && "pointer-events-none opacity-50",
            "in-data-sheet:min-h-10 max-sm:px-1.5 in-data-sheet:px-1.5",
            highlights[highlight].text,
            focusRing,
          )}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
