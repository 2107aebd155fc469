/*
 * Draws a row of toggle buttons for a choice among a few strings. It keeps no choice of its own: a
 * click hands the option's value to the caller, and the mark moves once the caller passes that
 * value back. Clicking the chosen option reports it again.
 */
import { motion } from "motion/react";
import { useId } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

type Props<Value extends string> = {
  label: string;
  value: Value;
  options: readonly { value: Value; label: string; disabled?: boolean }[];
  onChange: (value: Value) => void;
};

/**
 * A stiff, light spring, so the mark follows the click quickly.
 */
const glide = { type: "spring", stiffness: 480, damping: 38, mass: 0.7 } as const;

/** Buttons as wide as their words, of which one is chosen; the mark under it glides. */
export function GlidingChoice<Value extends string>({
  label,
  value,
  options,
  onChange,
}: Props<Value>) {
  // Motion glides between elements that share a layoutId. The mark is removed from one button and
  // drawn in another, and the common id makes that one movement. An id for each instance keeps the
  // marks of two choices on the same page apart.
  const markId = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div role="group" aria-label={label} className="inline-flex rounded-lg bg-tint-hover p-0.75">
      {options.map((option) => {
        const isChosen = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            aria-pressed={isChosen}
            disabled={option.disabled}
            onClick={() => onChange(option.value)}
            className={cn(
              "relative h-8 rounded-md px-4 font-semibold text-muted-foreground text-sm transition-colors duration-150 hover:text-foreground disabled:pointer-events-none disabled:opacity-50 aria-pressed:text-foreground",
              focusRing,
            )}
          >
            {isChosen && (
              <motion.span
                layoutId={markId}
                transition={glide}
                className="absolute inset-0 rounded-md bg-popover shadow-[var(--hairline),0_1px_2px_hsl(var(--overlay)/0.2)]"
              />
            )}
            <span className="relative">{option.label}</span>
          </button>
        );
      })}
    </div>
  );
}
