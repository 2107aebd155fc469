import { createContext, type ReactNode, useContext } from "react";
import { useEscapeOfPrimitive } from "../history/escape";

/**
 * The stacking levels of overlays, the same as `--level-…` of the tokens. What lies higher than its
 * kind, as the question whether to take a call does, stands in an `OverlayLevelContext` of its own.
 */
export const overlayLevels = {
  popup: 50,
  sheet: 110,
  viewer: 115,
  editor: 120,
  floatingCall: 125,
  /** What to share: whatever is open may be it. */
  picker: 130,
  ring: 135,
} as const;

/** The level of the overlay that a component stands in; 0 on the page itself. */
export const OverlayLevelContext = createContext(0);

/**
 * The `zIndex` of an overlay: its own level, but never below the overlay that it is opened from.
 * The list of a select in a sheet lies above the sheet.
 */
export function useOverlayLevel(kind: keyof typeof overlayLevels): number {
  return Math.max(overlayLevels[kind], useContext(OverlayLevelContext));
}

/**
 * Stands inside the content of every open overlay, around its children: hands its level down and
 * keeps Escape from what lies below.
 */
export function OverlayLayer({ level, children }: { level: number; children: ReactNode }) {
  useEscapeOfPrimitive(level);
  return <OverlayLevelContext value={level}>{children}</OverlayLevelContext>;
}
