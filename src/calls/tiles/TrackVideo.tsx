import type { MediaTrack } from "@/media/media-room";
import { useAttached } from "@/media/use-media-room";
import { cn } from "@/ui/cn";

type Props = {
  track: MediaTrack;
  /** People know themselves from the mirror. */
  isMirrored: boolean;
  className?: string;
};

/** Somebody's camera or screen. What one hears of them doesn't come from here. */
export function TrackVideo({ track, isMirrored, className }: Props) {
  return (
    <video
      ref={useAttached(track)}
      autoPlay
      muted
      playsInline
      disablePictureInPicture
      className={cn(
        // Larger by a hair: where its place ends between two pixels, the ground would show.
        "-m-px size-[calc(100%+2px)] max-w-none object-contain",
        isMirrored && "-scale-x-100",
        className,
      )}
    />
  );
}
