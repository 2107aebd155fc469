import { useId } from "react";

/** The mark of Ulmera: for Home, sign-in and about; never recoloured. */
export function BrandMark({ size = 40, className }: { size?: number; className?: string }) {
  // Two marks on one page need gradients of their own.
  const id = useId();
  const [clip, blue, apricot] = ["clip", "blue", "apricot"].map((part) => `${id}-${part}`);
  return (
    <svg className={className} width={size} height={size} viewBox="0 0 80 80" aria-hidden="true">
      <defs>
        <clipPath id={clip}>
          <circle cx="40" cy="40" r="36" />
        </clipPath>
        <linearGradient id={blue} x1="22" y1="14" x2="72" y2="62" gradientUnits="userSpaceOnUse">
          <stop stopColor="#a9c4ff" />
          <stop offset="1" stopColor="#5068e8" />
        </linearGradient>
        <linearGradient id={apricot} x1="4" y1="60" x2="26" y2="20" gradientUnits="userSpaceOnUse">
          <stop stopColor="#ff8a66" />
          <stop offset="1" stopColor="#ffd3a0" />
        </linearGradient>
      </defs>
      <g clipPath={`url(#${clip})`} fill="none" strokeLinecap="round" strokeWidth="9">
        <rect width="80" height="80" fill="#08090e" />
        <path stroke={`url(#${apricot})`} d="M-6 60C12 60 24 44 24 22" />
        <path stroke={`url(#${blue})`} d="M24 22C22 44 26 59 40 59S56 46 57 37C58 27 68 20 86 20" />
      </g>
    </svg>
  );
}
