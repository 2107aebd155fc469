import type { MediaTrack } from "@/derived/calls/media-room";
import { useAttached } from "@/derived/calls/use-media-room";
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
        // A hair larger than its place: where that ends between two pixels, the ground would show.
        "size-full object-contain",
        isMirrored ? "[scale:-1.004_1.004]" : "[scale:1.004]",
        className,
      )}
    />
  );
}
