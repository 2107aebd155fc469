import { once } from "@/lib/once";
import { derived } from "@/lib/store/derived";
import { type MediaParticipant, mediaRoomStore, type TrackMedia } from "./media-room";
import { streamAudioOf } from "./sound-effect";
import { participantStreamVolumesStore, participantVolumesStore } from "./volumes";

type Played = { readonly media: TrackMedia | null | undefined; readonly percent: number };

const soundsOf = ({ identity, tracks }: MediaParticipant): readonly Played[] => [
  {
    media: tracks.get().find(({ source }) => source === "microphone")?.media,
    percent: participantVolumesStore.get(identity) ?? 100,
  },
  {
    media: streamAudioOf(tracks.get())?.media,
    percent: participantStreamVolumesStore.get(identity) ?? 100,
  },
];

/**
 * From now on everybody is played as loud as the user has chosen, whether or not they are on screen:
 * who was turned down stays quiet in a minimised call, and after a reconnect.
 */
export const playAtChosenVolumes = once((): void => {
  const others = derived(() =>
    (mediaRoomStore.get()?.participants.get() ?? [])
      .filter(({ isLocal }) => !isLocal)
      .flatMap(soundsOf),
  );
  const known = new WeakMap<TrackMedia, number>();
  const apply = () => {
    for (const { media, percent } of others.get()) {
      if (!media || (known.get(media) ?? 100) === percent) continue;
      known.set(media, percent);
      media.setVolume(percent / 100);
    }
  };
  others.listen(apply);
  apply();
});
