/** Whether pictures may move by themselves. */
export const mayMove = (): boolean => !matchMedia("(prefers-reduced-motion: reduce)").matches;

/** Plays; false when the browser doesn't let it. A pause that comes meanwhile is no refusal. */
export async function playVideo(video: HTMLVideoElement): Promise<boolean> {
  try {
    await video.play();
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === "AbortError";
  }
}
