import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

type Props = ComponentProps<"div"> & { orientation?: "horizontal" | "vertical" };

/** Joins its children into one control. Groups inside a group stand apart. */
export function ButtonGroup({ orientation = "horizontal", className, ...props }: Props) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a width of its own
    <div
      role="group"
      data-slot="button-group"
      data-orientation={orientation}
      className={cn(
        "joined flex w-fit items-stretch has-[>[data-slot=button-group]]:gap-2 data-[orientation=vertical]:flex-col [&>input]:flex-1",
        className,
      )}
      {...props}
    />
  );
}
