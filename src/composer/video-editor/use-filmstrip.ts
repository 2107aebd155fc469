import { useEffect, useState } from "react";
import { frameAt, withVideo } from "./off-screen-video";

export const FILMSTRIP_FRAMES = 10;
const longestSide = 64;

/** Small pictures of a video from begin to end; each shows as soon as it is there. */
export function useFilmstrip(url: string | null, duration: number): readonly string[] {
  const [frames, setFrames] = useState<readonly string[]>([]);
  useEffect(() => {
    if (!url || duration <= 0) return;
    let isWanted = true;
    const take = async (video: HTMLVideoElement) => {
      for (let index = 0; index < FILMSTRIP_FRAMES && isWanted; index++) {
        const time = (duration * (index + 0.5)) / FILMSTRIP_FRAMES;
        const frame = (await frameAt(video, time, longestSide)).toDataURL("image/jpeg", 0.6);
        if (isWanted) setFrames((taken) => [...taken, frame]);
      }
    };
    // Without its pictures the timeline can still be used.
    withVideo(url, take).catch(() => {});
    return () => {
      isWanted = false;
      setFrames([]);
    };
  }, [url, duration]);
  return frames;
}
