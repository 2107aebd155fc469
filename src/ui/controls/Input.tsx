/*
 * Renders a native input that takes its id and ARIA state from the Field around it, if there is
 * one.
 */
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldSizes, fieldStyles } from "./styles";

/**
 * The native size is a number of characters; it is left out so that the name can hold a style key.
 */
export type InputProps = Omit<ComponentProps<"input">, "size"> & {
  size?: keyof typeof fieldSizes;
};

/** A single-line text field. */
export function Input({ size = "default", className, ...props }: InputProps) {
  return (
    <input
      data-slot="input"
      {...useFieldProps()}
      className={cn(
        "file:mr-2 file:h-full file:cursor-pointer file:font-semibold file:text-primary-text file:text-sm",
        fieldStyles,
        fieldSizes[size],
        size === "lg" ? "h-12" : "h-8 in-data-sheet:h-11",
        className,
      )}
      {...props}
    />
  );
}
