import { useReducedMotion } from "motion/react";
import { type CSSProperties, useId } from "react";
import { cn } from "./cn";

type Props = {
  /** Long strokes without the disc: a large decoration behind a page. */
  isBeam?: boolean;
  /** In px; a size among the class names wins. */
  size?: number;
  /**
   * The one mark of a page that stands for it. When the page turns into another one, as after
   * signing in, it moves to the place that the mark has there.
   */
  isLandmark?: boolean;
  className?: string;
};

const blueStroke = "M24 22C22 44 26 59 40 59S56 46 57 37C58 27 68 20 86 20";
const apricotStroke = "M-6 60C12 60 24 44 24 22";

/** The mark of Ulmera: for Home, sign-in and about; never recoloured. */
export function BrandMark({ isBeam = false, size = 40, isLandmark = false, className }: Props) {
  // Two marks on one page need a clip and gradients of their own.
  const id = useId().replace(/[^a-zA-Z0-9]/g, "");
  const [clip, blue, apricot] = [`ulmera-clip-${id}`, `ulmera-grad-a-${id}`, `ulmera-grad-b-${id}`];
  return (
    <svg
      data-slot="brand-mark"
      aria-hidden="true"
      className={cn("shrink-0", isBeam && "overflow-visible", isLandmark && "landmark", className)}
      width={size}
      height={size}
      viewBox="0 0 80 80"
    >
      <defs>
        <clipPath id={clip}>
          <circle cx="40" cy="40" r="36.49" />
        </clipPath>
        <linearGradient id={blue} x1="22" y1="14" x2="72" y2="62" gradientUnits="userSpaceOnUse">
          <stop offset="0.1298" stopColor="#a9c4ff" />
          <stop offset="0.5" stopColor="#7c96f4" />
          <stop offset="1" stopColor="#5068e8" />
        </linearGradient>
        <linearGradient id={apricot} x1="4" y1="60" x2="26" y2="20" gradientUnits="userSpaceOnUse">
          <stop offset="0.1298" stopColor="#ff8a66" />
          <stop offset="0.5" stopColor="#ffab7f" />
          <stop offset="1" stopColor="#ffd3a0" />
        </linearGradient>
      </defs>
      {!isBeam && <circle cx="40" cy="40" r="40" fill="#08090e" />}
      <g
        clipPath={isBeam ? undefined : `url(#${clip})`}
        fill="none"
        strokeLinecap="round"
        strokeWidth="9.58773"
      >
        <Stroke
          path={isBeam ? `M-166 60H-6${apricotStroke.slice(5)}V10` : apricotStroke}
          colour={`url(#${apricot})`}
          seconds={38}
          stillOpacity={0.2}
          opacity={0.8}
        />
        <Stroke
          path={isBeam ? `M24 10V22${blueStroke.slice(6)}H246` : blueStroke}
          colour={`url(#${blue})`}
          seconds={30}
          stillOpacity={0.25}
        />
      </g>
    </svg>
  );
}

type StrokeProps = {
  path: string;
  colour: string;
  seconds: number;
  stillOpacity: number;
  opacity?: number;
};

/**
 * A faint stroke and a light that comes up over it once. A light that flows along it would have to be
 * drawn anew in each frame. Who prefers less motion sees it lit and still at once.
 */
function Stroke({ path, colour, seconds, stillOpacity, opacity }: StrokeProps) {
  const isStill = useReducedMotion();
  return (
    <>
      <path d={path} stroke={colour} opacity={stillOpacity} />
      <path
        d={path}
        stroke={colour}
        opacity={opacity}
        pathLength={100}
        className={isStill ? undefined : "ulmera-flow"}
        style={
          {
            strokeDasharray: "100 40",
            strokeDashoffset: 420,
            "--ulmera-flow-dur": `${seconds}s`,
          } as CSSProperties
        }
      />
    </>
  );
}
