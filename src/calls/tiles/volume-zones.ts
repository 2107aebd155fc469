/** The parts of a volume slider, in percent of its length. */
export type VolumeZones = {
  /** Up to here the volume is natural. */
  readonly natural: number;
  /** What is chosen of the natural volume. */
  readonly filled: number;
  /** What is chosen beyond it. */
  readonly over: number;
  readonly thumbPx: number;
};

const [smallestThumbPx, largestThumbPx] = [10, 20];

export function volumeZones(value: number, max: number, threshold: number): VolumeZones {
  const percent = (part: number) => (part / max) * 100;
  return {
    natural: percent(threshold),
    filled: percent(Math.min(value, threshold)),
    over: percent(Math.max(0, value - threshold)),
    thumbPx: smallestThumbPx + (value / max) * (largestThumbPx - smallestThumbPx),
  };
}
