/*
 * Wraps the Radix checkbox and draws its three states from the data-state attribute that Radix
 * sets. Inside a Field it takes over the id and the ARIA links; outside one useFieldProps adds
 * nothing.
 */
import { Check } from "lucide-react";
import { Checkbox as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { choiceStyles } from "./styles";

export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // The caller's props follow the field's, so an explicit id replaces the one the label points to.
  // forceMount keeps the indicator in place while unchecked; without it the faint tick on hover
  // would have nothing to show. Indeterminate hides the tick and shows the bar.
  return (
    <Primitive.Root
      data-slot="checkbox"
      {...useFieldProps()}
      className={cn(
        "group/checkbox size-6 rounded-[4px] inset-ring-[1.5px] inset-ring-control-edge",
        "data-[state=checked]:bg-primary data-[state=checked]:inset-ring-0 data-[state=indeterminate]:bg-primary data-[state=indeterminate]:inset-ring-0",
        choiceStyles,
        className,
      )}
      {...props}
    >
      <Primitive.Indicator
        forceMount
        data-slot="checkbox-indicator"
        className="grid place-items-center text-foreground group-data-[state=checked]/checkbox:text-primary-foreground group-data-[state=indeterminate]/checkbox:text-primary-foreground"
      >
        <span className="hidden h-0.5 w-2.5 rounded-full bg-current group-data-[state=indeterminate]/checkbox:block" />
        <Check
          aria-hidden="true"
          className="size-4 opacity-0 transition-opacity group-hover/checkbox:opacity-25 group-data-[state=indeterminate]/checkbox:hidden group-data-[state=checked]/checkbox:opacity-100"
        />
      </Primitive.Indicator>
    </Primitive.Root>
  );
}
