import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/** The answers to a question: a strip at the foot of its panel, from edge to edge. */
export function QuestionFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      className={cn(
        "-mx-5 mt-1 flex shrink-0 flex-col-reverse gap-2 border-border border-t bg-background/45",
        "in-data-sheet:-mb-[calc(1.25rem+var(--safe-bottom))] in-data-sheet:px-5 in-data-sheet:pt-4 in-data-sheet:pb-[max(1.25rem,var(--safe-bottom))]",
        "not-in-data-sheet:-mb-5 not-in-data-sheet:rounded-b-stage not-in-data-sheet:p-3",
        "sm:flex-row sm:justify-end",
        className,
      )}
      {...props}
    />
  );
}
