import { motion } from "motion/react";
import type { ReactNode } from "react";

/** The picture in the hero. Give it another `key` when the picker takes its place. */
export const ProfilePicture = ({ children }: { children: ReactNode }) => (
  <motion.div
    initial={{ opacity: 0, scale: 0.92 }}
    animate={{ opacity: 1, scale: 1 }}
    transition={{ duration: 0.2 }}
    className="flex"
  >
    {children}
  </motion.div>
);
