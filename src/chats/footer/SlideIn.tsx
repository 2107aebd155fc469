import { AnimatePresence, motion } from "motion/react";
import type { ReactNode } from "react";

type Props = {
  open: boolean;
  /** Seconds. */
  duration: number;
  children: ReactNode;
};

const closed = { height: 0, opacity: 0 };

/** A part of the footer that comes and goes, with a line below it. */
export const SlideIn = ({ open, duration, children }: Props) => (
  <AnimatePresence initial={false}>
    {open && (
      <motion.div
        initial={closed}
        animate={{ height: "auto", opacity: 1 }}
        exit={closed}
        transition={{ duration, ease: "easeOut" }}
        className="overflow-hidden"
      >
        {children}
      </motion.div>
    )}
  </AnimatePresence>
);
