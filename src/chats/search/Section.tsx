/*
 * Puts a title and an optional action at opposite ends of one line; the first element in its
 * parent gets no top margin.
 */
import type { ReactNode } from "react";

/** The heading of one kind of results. */
export function Section({ title, action }: { title: string; action?: ReactNode }) {
  return (
    <div className="mt-2 flex h-8 shrink-0 items-center justify-between px-2 first:mt-0">
      <h2 className="font-bold text-muted-foreground text-xs uppercase tracking-wider">{title}</h2>
      {action}
    </div>
  );
}
