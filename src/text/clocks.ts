/** Lengths of time as clocks show them; the same in every language. */
const twoDigits = (value: number) => String(value).padStart(2, "0");
const minutesAndSeconds = (whole: number) => `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;

/** "0:59", "12:05", "1:02:05". */
export function formatDuration(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  if (whole < 3600) return minutesAndSeconds(whole);
  return `${Math.floor(whole / 3600)}:${minutesAndSeconds(whole % 3600).padStart(5, "0")}`;
}

/** A place in a recording: minutes go on beyond the hour. */
export function formatPlayClock(seconds: number): string {
  return minutesAndSeconds(Math.max(0, Math.floor(seconds)));
}

/** The running clock of a recording, with tenths: "0:01,5". */
export function formatRecordingClock(ms: number): string {
  const tenths = Math.floor(ms / 100);
  return `${minutesAndSeconds(Math.floor(tenths / 10))},${tenths % 10}`;
}

/** A place in a recording that isn't sent yet, with hundredths: "1:05,25". */
export function formatPreviewClock(seconds: number): string {
  const hundredths = Math.floor((seconds % 1) * 100);
  return `${minutesAndSeconds(Math.floor(seconds))},${twoDigits(hundredths)}`;
}
