import { AnimatePresence, motion } from "motion/react";
import type { ReactNode } from "react";

const variants = {
  before: (direction: number) => ({
    opacity: 0,
    x: 32 * direction,
    scale: direction === 0 ? 0.985 : 1,
  }),
  shown: { opacity: 1, x: 0, scale: 1 },
  after: (direction: number) => ({ opacity: 0, x: -32 * direction }),
};

type Props = {
  /** What is shown; another one slides in. */
  id: string;
  /** 1 into the future, -1 into the past, 0 where there is neither. */
  direction: number;
  className?: string;
  children: ReactNode;
};

/** Fills its box. The old content leaves while the new one comes. */
export const Slide = ({ id, direction, className, children }: Props) => (
  <AnimatePresence initial={false} custom={direction}>
    <motion.div
      key={id}
      custom={direction}
      variants={variants}
      initial="before"
      animate="shown"
      exit="after"
      transition={{ duration: 0.2, ease: [0.2, 0, 0, 1] }}
      className={className}
    >
      {children}
    </motion.div>
  </AnimatePresence>
);
