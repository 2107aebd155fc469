import type { ReactNode } from "react";
import { cn } from "@/ui/cn";

type Props = { title: string; className?: string; children: ReactNode };

/** One titled group of the page that shows the kit. */
export function Section({ title, className, children }: Props) {
  return (
    <section aria-label={title} className={cn("min-w-0", className)}>
      <h2 className="mt-5 mb-3 font-bold text-muted-foreground text-xs uppercase tracking-wider">
        {title}
      </h2>
      {children}
    </section>
  );
}

/** Controls side by side. */
export function Row({ className, children }: Omit<Props, "title">) {
  return (
    <div className={cn("mb-3 flex flex-wrap items-center gap-2.5", className)}>{children}</div>
  );
}
