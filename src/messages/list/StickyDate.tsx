import { useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { pillStyles, useDayHeader } from "./pills";
import type { ListPlace } from "./place";

/** The day of the messages in view, while its own label is out of sight. */
export function StickyDate({ place }: { place: ListPlace }) {
  const date = useValue(place.stickyDate);
  return date === null ? null : <Label date={date} />;
}

function Label({ date }: { date: number }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        pillStyles,
        "mt-2 self-center bg-island font-semibold shadow-[var(--hairline),var(--shadow-island)]",
      )}
    >
      {useDayHeader(date)}
    </span>
  );
}
