/*
 * Lays a muted, looping video over a still picture. Visibility drives it: it is passed to the hook
 * that supplies the address, and it starts or pauses playback. The measured size goes back to the
 * parent through `onSize`.
 */
import { useEffect, useRef, useState } from "react";
import { cn } from "@/ui/cn";
import type { PictureSize } from "@/widgets/media/MediaPicture";
import { useOriginalMediaUrl } from "@/widgets/media/original-url";
import { useOnScreen } from "@/widgets/media/use-on-screen";
import { mayMove, playVideo } from "./video-play";

type Props = { fileId: string | null; onSize: (size: PictureSize) => void };

/** Plays over the still picture without sound, again and again, while it is in view. */
export function LoopingVideo({ fileId, onSize }: Props) {
  const area = useRef<HTMLSpanElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const isOnScreen = useOnScreen(area);
  const url = useOriginalMediaUrl(fileId, isOnScreen);
  // Holds the address that has loaded, not a flag, so a changed `url` hides the video again until
  // its own first frame is there.
  const [shownUrl, setShownUrl] = useState<string | null>(null);
  // `url` is a dependency because the video element exists only once there is one.
  useEffect(() => {
    if (!video.current) return;
    if (!isOnScreen) video.current.pause();
    else if (url && mayMove()) void playVideo(video.current);
  }, [isOnScreen, url]);
  return (
    <span ref={area} className="pointer-events-none absolute inset-0">
      {url && (
        <video
          ref={video}
          src={url}
          muted
          loop
          playsInline
          preload="auto"
          onLoadedMetadata={({ currentTarget: { videoWidth: width, videoHeight: height } }) => {
            // Sizes of 0 are held back, as no proportions can be made from them.
            if (width > 0 && height > 0) onSize({ width, height });
          }}
          onLoadedData={() => setShownUrl(url)}
          className={cn("size-full object-cover", (shownUrl !== url || !isOnScreen) && "invisible")}
        />
      )}
    </span>
  );
}
