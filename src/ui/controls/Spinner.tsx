import { LoaderCircle } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { shownWhenSlow } from "./styles";

/** Appears only when the wait is long enough to be noticed. */
export const LateSpinner = ({ className }: { className?: string }) => (
  <Spinner className={cn(shownWhenSlow, className)} />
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
