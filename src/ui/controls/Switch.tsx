/*
 * Draws an on/off switch in two sizes, with a sliding thumb and the props of the field around it.
 */
import { Switch as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { choiceStyles } from "./styles";

type Props = ComponentProps<typeof Primitive.Root> & { size?: "default" | "sm" };

export function Switch({ size = "default", className, ...props }: Props) {
  // The thumb moves by its own width less 2px. Default: 1 + 18 + 20 = 39 of 40px; `sm`: 1 + 14 +
  // 16 = 31 of 32px. That leaves 1px free at the end in both, which another size has to match.
  return (
    <Primitive.Root
      data-slot="switch"
      data-size={size}
      {...useFieldProps()}
      className={cn(
        "inline-flex items-center rounded-full bg-control-edge px-px data-[state=checked]:bg-primary",
        size === "sm" ? "h-[1.15rem] w-8" : "h-6 w-10",
        choiceStyles,
        className,
      )}
      {...props}
    >
      <Primitive.Thumb
        data-slot="switch-thumb"
        className={cn(
          "block rounded-full bg-overlay-foreground shadow-[0_1px_3px_hsl(var(--overlay)/0.35)] transition-transform duration-150 ease-out data-[state=checked]:translate-x-[calc(100%-2px)]",
          size === "sm" ? "size-4" : "size-5",
        )}
      />
    </Primitive.Root>
  );
}
