import { AnimatePresence } from "motion/react";
import type { ReactNode } from "react";
import { Passing } from "@/ui/Passing";

/** As long as the topics of a forum take to slide over the list. */
const forumMs = 150;

type Props = {
  /** Nobody sees it go. */
  isCovered?: boolean;
  children: ReactNode;
};

/** What stands above the list and goes when a forum opens: the list moves up while the panel comes. */
export const GivingWay = ({ isCovered, children }: Props) => (
  <AnimatePresence initial={false}>
    {children && (
      <Passing
        from={isCovered ? {} : { height: 0 }}
        ms={forumMs}
        // A focus ring reaches over the edge.
        className="shrink-0 overflow-clip [overflow-clip-margin:4px]"
      >
        {children}
      </Passing>
    )}
  </AnimatePresence>
);
