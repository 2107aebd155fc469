/** The part of a video that is kept, in seconds. */
export type TrimRange = { start: number; end: number };

const leastKept = 0.5;
/** What a hand can't set on purpose doesn't cost the video another encoding. */
const tolerance = 0.05;

export const isTrimmed = ({ start, end }: TrimRange, duration: number): boolean =>
  start > tolerance || end < duration - tolerance;

/** Moves one end and keeps it away from the other. A video shorter than that can't be cut. */
export function moveEnd(
  range: TrimRange,
  end: keyof TrimRange,
  time: number,
  duration: number,
): TrimRange {
  return end === "start"
    ? { ...range, start: Math.max(0, Math.min(time, range.end - leastKept)) }
    : { ...range, end: Math.min(duration, Math.max(time, range.start + leastKept)) };
}
