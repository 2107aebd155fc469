import { AnimatePresence } from "motion/react";
import type { ReactNode } from "react";
import { Passing } from "@/ui/Passing";

/** A strip under a header: comes from under the row above it, and goes back there. */
export const SlidingStrip = ({ children }: { children: ReactNode }) => (
  <AnimatePresence initial={false}>
    {children && (
      <Passing from={{ opacity: 0, transform: "translateY(-8px)" }} ms={180}>
        {children}
      </Passing>
    )}
  </AnimatePresence>
);
