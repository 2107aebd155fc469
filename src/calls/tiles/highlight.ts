/** What a tile says by its edge. */
type TileState = {
  readonly isSpeaking: boolean;
  readonly hasSoundEffect: boolean;
  readonly isMaximized: boolean;
  readonly isHandRaised: boolean;
  /** The sound of a screen or a program can be heard. */
  readonly isStreamHeard: boolean;
  readonly isBare: boolean;
};

export type TileRing = "speaking" | "sound" | "maximized" | "hand" | "stream";

/**
 * One line at a time: what stands further down wins. All but the thin one of a raised hand glow, and a
 * tile in full glows whatever its line says.
 */
export function tileRing(state: TileState): TileRing | undefined {
  const { isSpeaking, hasSoundEffect, isMaximized } = state;
  const isQuiet = !isSpeaking && !hasSoundEffect;
  if (state.isBare) return isMaximized ? "maximized" : undefined;
  if (state.isStreamHeard && isQuiet && !isMaximized) return "stream";
  if (state.isHandRaised && isQuiet) return "hand";
  if (isMaximized) return "maximized";
  if (hasSoundEffect) return "sound";
  return isSpeaking ? "speaking" : undefined;
}

/** Quiet moments of music don't switch the light off and on. */
export const isStreamHeard = (level: number, wasHeard: boolean): boolean =>
  wasHeard ? level >= 0.008 : level > 0.025;
