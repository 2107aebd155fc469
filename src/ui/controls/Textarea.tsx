/*
 * Renders a textarea whose height follows its content, through CSS `field-sizing` where the
 * browser has it and by measuring where it doesn't.
 */
import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldSizes, fieldStyles } from "./styles";

const growsByItself = typeof CSS !== "undefined" && CSS.supports?.("field-sizing", "content");

function growWithContent(area: HTMLTextAreaElement) {
  // `scrollHeight` doesn't fall below the current height, so without this reset the field couldn't
  // shrink.
  area.style.height = "auto";
  area.style.height = `${area.scrollHeight}px`;
}

type Props = ComponentProps<"textarea"> & { size?: keyof typeof fieldSizes };

/** A text field of several lines that grows with its text. */
export function Textarea({ size = "default", className, ref, onInput, ...props }: Props) {
  const area = useRef<HTMLTextAreaElement>(null);
  // The element is needed here for measuring, so the caller's ref gets it this way.
  useImperativeHandle(ref, () => area.current as HTMLTextAreaElement);
  // Has no dependency list: a value set from outside must be measured too, after each render.
  useLayoutEffect(() => {
    if (!growsByItself && area.current) growWithContent(area.current);
  });
  return (
    <textarea
      data-slot="textarea"
      {...useFieldProps()}
      {...props}
      ref={area}
      onInput={(event) => {
        // Covers typing that causes no render, as in an uncontrolled field.
        if (!growsByItself) growWithContent(event.currentTarget);
        onInput?.(event);
      }}
      className={cn(
        "field-sizing-content resize-none",
        fieldStyles,
        fieldSizes[size],
        size === "lg" ? "min-h-24 py-3" : "min-h-16 py-1.5",
        className,
      )}
    />
  );
}
