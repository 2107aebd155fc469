/*
 * Loops a video element over the given range. While it plays, each animation frame reads
 * currentTime, jumps back at the range's end and copies the time into state; otherwise seek sets
 * the position.
 */
import { useEffect, useRef, useState } from "react";
import type { TrimRange } from "./trim-range";

/** Plays the kept part of a video over and over. */
export function useTrimPlayer(range: TrimRange) {
  const videoRef = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [position, setPosition] = useState(0);

  useEffect(() => {
    const video = videoRef.current;
    if (!isPlaying || !video) return;
    let frame = requestAnimationFrame(function follow() {
      frame = requestAnimationFrame(follow);
      if (video.currentTime >= range.end || video.ended) {
        video.currentTime = range.start;
        // A video that ran to its own end is paused, and the jump back alone wouldn't start it
        // again.
        if (video.paused) video.play().catch(() => setPlaying(false));
      }
      setPosition(video.currentTime);
    });
    return () => cancelAnimationFrame(frame);
  }, [isPlaying, range]);

  const seek = (time: number) => {
    if (videoRef.current) videoRef.current.currentTime = time;
    setPosition(time);
  };
  const toggle = () => {
    const video = videoRef.current;
    if (!video) return;
    if (isPlaying) {
      video.pause();
      setPlaying(false);
      return;
    }
    // With 2.5 to 7.5 kept, a position of 7.5 starts again at 2.5, while 5 plays on.
    if (position < range.start || position >= range.end) seek(range.start);
    setPlaying(true);
    video.play().catch(() => setPlaying(false));
  };
  return { videoRef, isPlaying, position, seek, toggle };
}
