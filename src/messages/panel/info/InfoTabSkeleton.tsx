/*
 * Draws five pulsing placeholder rows, hidden from screen readers, in a wrapper whose shared style
 * governs when they show.
 */
import { shownWhenSlow } from "@/ui/controls/styles";

const bar = "rounded-full bg-tint-pressed";

/** The rows of a tab that is still loading. */
export const InfoTabSkeleton = () => (
  <div className={shownWhenSlow}>
    <Rows />
  </div>
);

/**
 * The numbers serve as React keys only; the list is fixed, so they stay stable.
 */
const Rows = () => (
  <div aria-hidden="true" className="animate-pulse px-4">
    {[0, 1, 2, 3, 4].map((row) => (
      <div key={row} className="flex h-14.5 items-center gap-3 px-2">
        <span className="size-9 shrink-0 rounded-lg bg-tint-pressed" />
        <span className="grid flex-1 gap-2">
          <span className={`h-2.5 w-1/2 ${bar}`} />
          <span className={`h-2 w-1/3 ${bar}`} />
        </span>
      </div>
    ))}
  </div>
);
