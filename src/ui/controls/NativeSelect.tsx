import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldStyles, fieldText } from "./styles";

type Props = Omit<ComponentProps<"select">, "size"> & { size?: "default" | "sm" };

/** The platform's own list, in the frame of our fields. */
export function NativeSelect({ size = "default", className, ...props }: Props) {
  return (
    <div
      data-slot="native-select-wrapper"
      className={cn("relative w-fit has-disabled:opacity-50", className)}
    >
      <select
        data-slot="native-select"
        data-size={size}
        {...useFieldProps()}
        {...props}
        className={cn(
          "appearance-none rounded-md pr-8 pl-2.5 disabled:opacity-100 [&_option]:bg-popover [&_option]:text-popover-foreground",
          fieldStyles,
          fieldText,
          size === "sm" ? "h-7" : "h-8",
        )}
      />
      <ChevronDown
        aria-hidden="true"
        data-slot="native-select-icon"
        className="-translate-y-1/2 pointer-events-none absolute top-1/2 right-2.5 size-4 text-muted-foreground"
      />
    </div>
  );
}
