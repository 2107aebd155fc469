/** The first type that the browser can record. */
const firstSupported = (types: readonly string[]) =>
  types.find((type) => MediaRecorder.isTypeSupported(type));

/** Without an answer the recorder chooses by itself. */
export const pickVoiceMime = () =>
  firstSupported(["audio/webm;codecs=opus", "audio/webm", "audio/ogg;codecs=opus"]);

export const pickVideoNoteMime = () =>
  firstSupported([
    "video/webm;codecs=vp9,opus",
    "video/webm;codecs=vp8,opus",
    "video/webm",
    "video/mp4",
  ]);

/** "audio/webm;codecs=opus" is a file of the type "audio/webm". */
export const withoutParameters = (mime: string): string => mime.split(";", 1)[0] ?? "";

/** The length that a message says it has: players show no half seconds. */
export const wholeSeconds = (ms: number): number => Math.max(1, Math.round(ms / 1000));

/** The page may record at all: not over plain http, and not in every web view. */
export const canRecord = (): boolean =>
  typeof MediaRecorder !== "undefined" && navigator.mediaDevices?.getUserMedia !== undefined;

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
