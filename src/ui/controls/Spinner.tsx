import { LoaderCircle } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/** Appears only when the wait is long enough to be noticed. */
export const LateSpinner = ({ className }: { className?: string }) => (
  <Spinner className={cn("transition-opacity delay-300 starting:opacity-0", className)} />
);

/** A spinning ring in the size of an icon. */
export function Spinner({ className, ...props }: ComponentProps<typeof LoaderCircle>) {
  return (
    <LoaderCircle
      data-slot="spinner"
      aria-hidden="true"
      className={cn("size-4 animate-spin", className)}
      {...props}
    />
  );
}
