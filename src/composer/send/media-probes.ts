/** What is known of a video: from the file itself, or from the editor that made it. */
export type VideoFacts = {
  /** A picture of it, when the user chose one. */
  readonly thumb?: string;
  readonly muted: boolean;
  readonly durationS: number;
  readonly width: number;
  readonly height: number;
};

const patienceMs = 3000;

/** Loads only what a file says of itself. A file that can't be read in time answers undefined. */
function probe<Element extends HTMLMediaElement, Result>(
  element: Element,
  file: File,
  read: (element: Element) => Result,
): Promise<Result | undefined> {
  const url = URL.createObjectURL(file);
  return new Promise<Result | undefined>((resolve) => {
    setTimeout(resolve, patienceMs, undefined);
    element.onloadedmetadata = () => resolve(read(element));
    element.onerror = () => resolve(undefined);
    element.preload = "metadata";
    element.src = url;
  }).finally(() => {
    element.onloadedmetadata = null;
    element.onerror = null;
    URL.revokeObjectURL(url);
  });
}

const wholeSeconds = (seconds: number) => (Number.isFinite(seconds) ? Math.round(seconds) : 0);

export async function probeAudioDuration(file: File): Promise<number> {
  const duration = await probe(new Audio(), file, (audio) => wholeSeconds(audio.duration));
  return duration ?? 0;
}

export const probeVideoMetadata = (file: File): Promise<VideoFacts | undefined> =>
  probe(document.createElement("video"), file, ({ duration, videoWidth, videoHeight }) => ({
    width: videoWidth,
    height: videoHeight,
    durationS: wholeSeconds(duration),
    muted: false,
  }));
