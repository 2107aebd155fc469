/** The user has asked for less motion. */
export const prefersStillness = (): boolean =>
  matchMedia("(prefers-reduced-motion: reduce)").matches;

/** For whatever is scrolled by a press of a button. */
export const smoothScroll = (): ScrollBehavior => (prefersStillness() ? "instant" : "smooth");
