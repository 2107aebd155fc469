/*
 * Draws a brand's path in its colour; hex comes without the leading #.
 */
import type { BrandIconData } from "./brand-icons";

export const BrandIcon = ({ icon }: { icon: BrandIconData }) => (
  <svg viewBox="0 0 24 24" role="img" aria-label={icon.title} className="size-5">
    <path d={icon.path} fill={`#${icon.hex}`} />
  </svg>
);
