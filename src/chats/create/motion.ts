import { useReducedMotion, type Variants } from "motion/react";

const slide = { duration: 0.3, ease: [0.4, 0, 0.2, 1] } as const;
const fade = { duration: 0.15 };

/**
 * How screens follow one another. Whether the way leads forward is the `custom` value of the screens:
 * then the new one covers the old one, else the old one uncovers it.
 */
const slides: Variants = {
  before: (isForward: boolean) => (isForward ? { x: "100%", zIndex: 1 } : { x: "-25%", zIndex: 0 }),
  shown: { x: 0, transition: slide },
  after: (isForward: boolean) => ({
    x: isForward ? "-25%" : "100%",
    zIndex: isForward ? 0 : 1,
    transition: { ...slide, zIndex: { duration: 0 } },
  }),
};
const fades: Variants = {
  before: { opacity: 0 },
  shown: { opacity: 1, transition: fade },
  after: { opacity: 0, transition: fade },
};

export const useScreenMotion = () => ({
  variants: useReducedMotion() ? fades : slides,
  initial: "before",
  animate: "shown",
  exit: "after",
});
