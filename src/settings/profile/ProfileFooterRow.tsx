import { motion } from "motion/react";
import type { ReactNode } from "react";

/** The buttons at the foot of the card. Give it another `key` when others take their place. */
export const ProfileFooterRow = ({ children }: { children: ReactNode }) => (
  <motion.div
    initial={{ opacity: 0, y: 4 }}
    animate={{ opacity: 1, y: 0 }}
    transition={{ duration: 0.15 }}
    className="flex gap-2"
  >
    {children}
  </motion.div>
);
