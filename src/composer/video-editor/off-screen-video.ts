/** Waits for an event of a video; its error ends the waiting. */
export function videoEvent(video: HTMLVideoElement, type: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = new AbortController();
    const listen = (name: string, answer: () => void) =>
      video.addEventListener(
        name,
        () => {
          stop.abort();
          answer();
        },
        { signal: stop.signal },
      );
    listen(type, resolve);
    listen("error", () => reject(new Error("video load")));
  });
}

/** Loads a video beside the one on screen, and frees its memory after use. */
export async function withVideo<Result>(
  url: string,
  use: (video: HTMLVideoElement) => Promise<Result>,
): Promise<Result> {
  const video = document.createElement("video");
  video.muted = true;
  video.playsInline = true;
  video.preload = "auto";
  try {
    const loaded = videoEvent(video, "loadeddata");
    video.src = url;
    await loaded;
    return await use(video);
  } finally {
    video.removeAttribute("src");
    video.load();
  }
}

/** Draws the frame at a time, no side longer than asked and never enlarged. */
export async function frameAt(
  video: HTMLVideoElement,
  seconds: number,
  longestSide: number,
): Promise<HTMLCanvasElement> {
  const sought = videoEvent(video, "seeked");
  video.currentTime = Math.max(0, seconds);
  await sought;
  const { videoWidth: width, videoHeight: height } = video;
  const scale = Math.min(1, longestSide / Math.max(width, height || 1));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No 2d context");
  context.drawImage(video, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** One frame of a video as a JPEG. */
export function captureVideoFrame(url: string, seconds: number, longestSide: number) {
  return withVideo(url, async (video) => {
    const canvas = await frameAt(video, seconds, longestSide);
    const blob = await new Promise<Blob | null>((resolve) =>
      canvas.toBlob(resolve, "image/jpeg", 0.82),
    );
    if (!blob) throw new Error("Canvas is empty");
    return blob;
  });
}
