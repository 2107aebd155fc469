/** Pulses while something is recorded. */
export const RecordingDot = () => (
  <span className="size-2.5 shrink-0 animate-pulse rounded-full bg-busy shadow-[0_0_0_4px_hsl(var(--busy)/0.2)] motion-reduce:animate-none" />
);
