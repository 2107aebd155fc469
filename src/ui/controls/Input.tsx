import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldStyles, fieldText } from "./styles";

/** A single-line text field. */
export function Input({ className, ...props }: ComponentProps<"input">) {
  return (
    <input
      data-slot="input"
      {...useFieldProps()}
      className={cn(
        "h-8 rounded-md px-2.5",
        "file:mr-2 file:h-full file:cursor-pointer file:font-semibold file:text-primary-text file:text-sm",
        fieldStyles,
        fieldText,
        className,
      )}
      {...props}
    />
  );
}
