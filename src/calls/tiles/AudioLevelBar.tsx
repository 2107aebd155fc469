import { useEffect, useRef } from "react";
import type { MediaParticipant, TrackSource } from "@/derived/calls/media-room";
import { useTrack } from "@/derived/calls/use-media-room";

type Props = { participant: MediaParticipant; source: TrackSource };

/** Fills its track as far as the participant is loud just now. */
export function AudioLevelBar({ participant, source }: Props) {
  const bar = useRef<HTMLSpanElement>(null);
  const level = useTrack(participant, source)?.media?.level;
  // Twenty times in a second: nothing is drawn anew for it.
  useEffect(() => {
    const show = () => {
      if (bar.current) bar.current.style.scale = `${level?.get() ?? 0} 1`;
    };
    show();
    return level?.listen(show);
  }, [level]);
  return (
    <span
      ref={bar}
      data-slot="audio-level"
      className="absolute inset-0 origin-left bg-primary-text transition-[scale] duration-75 ease-linear"
    />
  );
}
