import { useEffect, useRef, useState } from "react";

/**
 * Plays a recording of this browser. Such files don't know how long they are: the measured length
 * counts in place of the element's own.
 */
export function useRecordingPlayer(durationSeconds: number) {
  const audioRef = useRef<HTMLAudioElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [position, setPosition] = useState(0);

  useEffect(() => {
    const audio = audioRef.current;
    if (!audio) return;
    let frame = 0;
    const follow = () => {
      setPosition(audio.currentTime);
      frame = requestAnimationFrame(follow);
    };
    const listeners = {
      play: () => {
        setPlaying(true);
        follow();
      },
      pause: () => {
        setPlaying(false);
        cancelAnimationFrame(frame);
      },
      ended: () => {
        audio.currentTime = 0;
        setPosition(0);
      },
    };
    for (const [type, listener] of Object.entries(listeners))
      audio.addEventListener(type, listener);
    return () => {
      for (const [type, listener] of Object.entries(listeners)) {
        audio.removeEventListener(type, listener);
      }
      cancelAnimationFrame(frame);
      // An element that left the page would play on.
      audio.pause();
    };
  }, []);

  const toggle = () => {
    const audio = audioRef.current;
    // Refused or interrupted by the pause that follows: the button shows that it is silent.
    if (audio?.paused) audio.play().catch(() => {});
    else audio?.pause();
  };
  const seek = (seconds: number) => {
    if (!audioRef.current || durationSeconds <= 0) return;
    audioRef.current.currentTime = seconds;
    setPosition(seconds);
  };
  return { audioRef, isPlaying, position, toggle, seek };
}
