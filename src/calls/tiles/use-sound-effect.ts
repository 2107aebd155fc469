import { useDerived } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { isSoundEffect } from "@/media/sound-effect";
import { parseSoundEffect, type SoundEffect } from "@/schema/call-media";

/** The sound of the soundboard that somebody plays; null while there is none. */
export const useSoundEffect = ({ tracks }: MediaParticipant): SoundEffect | null =>
  useDerived(
    () => {
      const track = tracks.get().find(isSoundEffect);
      return track ? parseSoundEffect(track.name) : null;
    },
    [tracks],
    (before, now) => before?.emoji === now?.emoji && before?.name === now?.name,
  );
