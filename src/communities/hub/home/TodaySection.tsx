/*
 * Draws a titled section with an icon, a count and room for an action above its children. With a
 * count of 0 it draws nothing unless the caller wants it to stay. The badge with the count keeps
 * the last number in its state, so that it can tell a rise from a fall.
 */
import { motion } from "motion/react";
import { type ReactNode, useState } from "react";
import { countText } from "@/text/count-text";
import { cn } from "@/ui/cn";
import { Badge } from "@/ui/controls/Badge";

type Props = {
  title: string;
  icon: ReactNode;
  /**
   * Given by the caller and not taken from the children, so it may exceed the rows drawn, as it
   * does when not all meetings fit.
   */
  count: number;
  /** Somebody waits for the user. */
  isUrgent?: boolean;
  /** Also with nothing in it. */
  isAlwaysShown?: boolean;
  action?: ReactNode;
  children: ReactNode;
};

/** A titled part of the panel about today. */
export function TodaySection({
  title,
  icon,
  count,
  isUrgent = false,
  isAlwaysShown = false,
  action,
  children,
}: Props) {
  if (count === 0 && !isAlwaysShown) return null;
  return (
    <section aria-label={title} className="shrink-0">
      <header className="flex min-h-9 items-center gap-2 px-2">
        <h3 className="flex min-w-0 flex-1 items-center gap-2 font-semibold text-muted-foreground text-sm">
          <span className={cn("[&_svg]:size-4 [&_svg]:stroke-2", isUrgent && "text-accent")}>
            {icon}
          </span>
          <span className="truncate">{title}</span>
          {count > 0 && <Count count={count} isUrgent={isUrgent} />}
        </h3>
        {action}
      </header>
      {children}
    </section>
  );
}

/** Pops when there is more than before. */
function Count({ count, isUrgent }: { count: number; isUrgent: boolean }) {
  // A new key mounts the badge again, and only that replays the pop: from 2 to 3 the key changes,
  // from 3 to 2 it stays. After a count of 0 the badge starts over without a pop.
  const [{ last, pops }, setPops] = useState({ last: count, pops: 0 });
  // Sets state during the render, which React allows only under a condition that then turns false;
  // without it the render would repeat endlessly.
  if (count !== last) setPops({ last: count, pops: count > last ? pops + 1 : pops });
  return (
    <motion.span
      key={pops}
      initial={pops > 0 && { scale: 1.25 }}
      animate={{ scale: 1 }}
      transition={{ duration: 0.2 }}
      className="flex"
    >
      <Badge variant={isUrgent ? "accent" : "quiet"}>{countText(count)}</Badge>
    </motion.span>
  );
}
