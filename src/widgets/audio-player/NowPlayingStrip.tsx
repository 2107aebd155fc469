import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { useDerived, useValue } from "@/lib/store/hooks";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { SlidingStrip } from "../header-strip/SlidingStrip";
import { audioPlayerTrackStore, stopAudioPlayer } from "./audio-player";

/** Comes with the first chat: whoever plays something there finds it ready. */
export const PlayedTrack = lazyPart(async () => (await import("./PlayedTrack")).PlayedTrack);

/** What the page plays, under the head of whatever is open; nothing while it is silent. */
export function NowPlayingStrip() {
  const track = useValue(audioPlayerTrackStore);
  const isDeleted = useDerived(() => {
    const window = track && ulmera().stores.windows.get(track.timelineId);
    return (window && loadedMessage(window, track.msgId)?.isDeleted) ?? false;
  }, [track]);
  useEffect(() => {
    if (isDeleted) stopAudioPlayer();
  }, [isDeleted]);
  return (
    <SlidingStrip>
      {track && (
        <PartPlace>
          <PlayedTrack track={track} />
        </PartPlace>
      )}
    </SlidingStrip>
  );
}
