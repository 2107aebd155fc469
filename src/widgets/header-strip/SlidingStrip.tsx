import { AnimatePresence, motion } from "motion/react";
import type { ReactNode } from "react";

const transition = { duration: 0.18 };

/** A strip under a header: comes from under the row above it, and goes back there. */
export function SlidingStrip({ children }: { children: ReactNode }) {
  return (
    <AnimatePresence initial={false}>
      {children && (
        <motion.div
          initial={{ opacity: 0, y: -8 }}
          animate={{ opacity: 1, y: 0 }}
          exit={{ opacity: 0, y: -8 }}
          transition={transition}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}
