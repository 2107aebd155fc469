import { AnimatePresence } from "motion/react";
import type { ReactNode } from "react";
import { Passing } from "@/ui/Passing";

type Props = { open: boolean; ms: number; children: ReactNode };

/** A part of the footer that comes and goes, with a line below it. */
export const SlideIn = ({ open, ms, children }: Props) => (
  <AnimatePresence initial={false}>
    {open && (
      <Passing from={{ height: 0, opacity: 0 }} ms={ms} className="overflow-clip">
        {children}
      </Passing>
    )}
  </AnimatePresence>
);
