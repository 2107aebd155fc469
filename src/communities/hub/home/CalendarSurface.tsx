import { motion } from "motion/react";
import { cn } from "@/ui/cn";

const HOME_CALENDAR_SURFACE_ID = "home-calendar-surface";

type Props = { place: "button" | "page"; className?: string };

const radiusPx = { button: 10, page: 16 };

/**
 * What the calendar lies on. Behind its button it is as large as that: where there is room for the
 * whole calendar it grows out of the button, else back into it.
 */
export const CalendarSurface = ({ place, className }: Props) => (
  <motion.span
    aria-hidden="true"
    layoutId={HOME_CALENDAR_SURFACE_ID}
    // It moves between its two places, not while one of them changes with the window.
    layoutDependency={place}
    transition={{ type: "spring", stiffness: 360, damping: 36, mass: 0.9 }}
    className={cn("pointer-events-none absolute inset-0 bg-card", className)}
    style={{ borderRadius: radiusPx[place] }}
  />
);
