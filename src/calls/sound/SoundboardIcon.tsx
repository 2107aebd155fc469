/*
 * Draws a music icon next to an SVG of no size, which only holds a gradient.
 */
import { Music } from "lucide-react";
import "./soundboard-icon.css";

/** Its lines shimmer while the soundboard is closed. */
export const SoundboardIcon = () => (
  <>
    <svg aria-hidden="true" className="absolute size-0">
      <SoundShimmerGradient />
    </svg>
    <Music className="soundboard-icon" />
  </>
);

/**
 * The coordinates are those of a 24-unit icon, so one gradient runs from bottom left to top right
 * across all its lines.
 */
const SoundShimmerGradient = () => (
  <defs>
    <linearGradient
      id="ulmera-sound-shimmer"
      gradientUnits="userSpaceOnUse"
      x1="0"
      y1="24"
      x2="24"
      y2="0"
    >
      <stop offset="0" />
      <stop offset="0.5" />
      <stop offset="1" />
    </linearGradient>
  </defs>
);
