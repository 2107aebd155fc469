/*
 * Draws a slider whose number of thumbs follows its values. The root takes the values and the
 * range, while label and description go to each thumb, since the thumbs are the elements with the
 * slider role.
 */
import { Slider as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldGroupProps } from "./Field";
import { focusRing } from "./styles";

/** A track with one thumb per value. */
export function Slider({
  value,
  defaultValue,
  min = 0,
  max = 100,
  className,
  "aria-label": label,
  "aria-labelledby": labelledBy,
  "aria-valuetext": valueText,
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  // Not spread on the root: just its label and description ids are read, for the thumbs.
  const field = useFieldGroupProps();
  // With neither `value` nor `defaultValue` this gives two thumbs, at 0 and 100 unless the range
  // differs; `[30]` gives one.
  const thumbs = value ?? defaultValue ?? [min, max];
  // An uncontrolled root starts from the same array that the thumbs are counted from, so the two
  // agree; for a controlled one no default is filled in. A thumb is 16px wide, and
  // `after:-inset-3.5` adds 14px on each side for a 44px target.
  return (
    <Primitive.Root
      data-slot="slider"
      value={value}
      defaultValue={defaultValue ?? (value ? undefined : thumbs)}
      min={min}
      max={max}
      className={cn(
        "relative flex w-full touch-none select-none items-center data-[orientation=vertical]:h-full data-[orientation=vertical]:min-h-44 data-[orientation=vertical]:w-auto data-[orientation=vertical]:flex-col data-disabled:opacity-50",
        className,
      )}
      {...props}
    >
      <Primitive.Track
        data-slot="slider-track"
        className="relative grow overflow-hidden rounded-full bg-input data-[orientation=horizontal]:h-1 data-[orientation=vertical]:w-1"
      >
        <Primitive.Range
          data-slot="slider-range"
          className="absolute bg-primary-text data-[orientation=horizontal]:h-full data-[orientation=vertical]:w-full"
        />
      </Primitive.Track>
      {thumbs.map((_, index) => (
        <Primitive.Thumb
          // biome-ignore lint/suspicious/noArrayIndexKey: a thumb is its place
          key={index}
          data-slot="slider-thumb"
          aria-label={label}
          aria-labelledby={labelledBy ?? field["aria-labelledby"]}
          aria-describedby={field["aria-describedby"]}
          aria-valuetext={valueText}
          className={cn(
            "relative block size-4 cursor-pointer rounded-full bg-overlay-foreground shadow-[0_0_0_1px_hsl(var(--overlay)/0.12),0_1px_4px_hsl(var(--overlay)/0.4)] after:absolute after:-inset-3.5 data-disabled:cursor-default",
            focusRing,
          )}
        />
      ))}
    </Primitive.Root>
  );
}
