/*
 * Styles the radio primitives: the group takes props from the field around it, and the items draw
 * their own state without an indicator element.
 */
import { RadioGroup as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldGroupProps } from "./Field";
import { choiceStyles } from "./styles";

export function RadioGroup({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // Props come last, so a caller's win over those of the field.
  return (
    <Primitive.Root
      data-slot="radio-group"
      {...useFieldGroupProps()}
      className={cn("grid gap-3", className)}
      {...props}
    />
  );
}

export function RadioGroupItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  // When checked, a 6px ring inside the 20px circle leaves an 8px dot in the middle.
  return (
    <Primitive.Item
      data-slot="radio-group-item"
      className={cn(
        "size-5 rounded-full inset-ring-[1.5px] inset-ring-control-edge",
        "data-[state=checked]:bg-overlay-foreground data-[state=checked]:inset-ring-6 data-[state=checked]:inset-ring-primary",
        choiceStyles,
        className,
      )}
      {...props}
    />
  );
}
