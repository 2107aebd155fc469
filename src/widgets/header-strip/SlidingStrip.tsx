import { AnimatePresence } from "motion/react";
import { createContext, type ReactNode, use } from "react";
import { Passing } from "@/ui/Passing";

/** Since when people see what the strips belong to, on the clock of `performance`. */
export const SeenSince = createContext({ current: Number.NEGATIVE_INFINITY });

/** What comes within this time was there from the start: only its answer was on the way. */
const openingMs = 300;

/** A strip under a header: comes from under the row above it, and goes back there. */
export function SlidingStrip({ children }: { children: ReactNode }) {
  const isNews = performance.now() - use(SeenSince).current > openingMs;
  return (
    <AnimatePresence initial={false}>
      {children && (
        <Passing from={isNews ? { opacity: 0, transform: "translateY(-8px)" } : {}} ms={180}>
          {children}
        </Passing>
      )}
    </AnimatePresence>
  );
}
