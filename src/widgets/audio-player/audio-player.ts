import { clientAtom } from "@/client/current-client";
import { once } from "@/lib/once";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";

/** A voice message or music, known by the message that holds it. */
export type AudioTrack = {
  readonly timelineId: string;
  readonly msgId: bigint;
  readonly title: string;
  /** Who plays it; may be empty. */
  readonly subtitle: string;
  readonly url: string;
};

export type AudioPlayerState = {
  readonly playing: boolean;
  /** Seconds. */
  readonly currentTime: number;
  /** 0 while nobody knows it. */
  readonly duration: number;
  readonly rate: number;
};

const rates = [1, 1.5, 2];

const storedRate = new PersistedValue("ulmera:audio-rate", {
  parse: (text) => rates.find((rate) => String(rate) === text) ?? 1,
  format: String,
});

const silence = { playing: false, currentTime: 0, duration: 0 };

/** What the one player of the page plays; null when nobody has chosen anything. */
export const audioPlayerTrackStore = new ValueStore<AudioTrack | null>(null);
export const audioPlayerStateStore = new ValueStore<AudioPlayerState>({
  ...silence,
  rate: storedRate.get(),
});

const change = (changes: Partial<AudioPlayerState>) =>
  audioPlayerStateStore.set({ ...audioPlayerStateStore.get(), ...changes });

const sharedAudioElement = once(() => {
  const element = document.createElement("audio");
  element.preload = "metadata";
  const follow = (type: keyof HTMLMediaElementEventMap, changes: () => Partial<AudioPlayerState>) =>
    element.addEventListener(type, () => change(changes()));
  follow("play", () => ({ playing: true }));
  follow("pause", () => ({ playing: false }));
  follow("ended", () => ({ playing: false, currentTime: 0 }));
  follow("timeupdate", () => ({ currentTime: element.currentTime }));
  follow("durationchange", () => ({
    duration: Number.isFinite(element.duration) ? element.duration : 0,
  }));
  // What can't be played would count as playing for ever.
  element.addEventListener("error", () => element.pause());
  return element;
});

/** A source that can't be played leaves its track chosen and silent. */
const play = () =>
  void sharedAudioElement()
    .play()
    .catch(() => {});

export const isPlayingMessage = (
  track: AudioTrack | null,
  timelineId: string,
  msgId: bigint,
): track is AudioTrack => track?.timelineId === timelineId && track.msgId === msgId;

/** Plays it from the start instead of what plays now; the current track goes on or pauses. */
export function playAudioTrack(track: AudioTrack): void {
  if (isPlayingMessage(audioPlayerTrackStore.get(), track.timelineId, track.msgId)) {
    togglePlayback();
    return;
  }
  audioPlayerTrackStore.set(track);
  change(silence);
  const element = sharedAudioElement();
  element.src = track.url;
  // After the source, which sets it back.
  element.playbackRate = audioPlayerStateStore.get().rate;
  play();
}

export function togglePlayback(): void {
  if (!audioPlayerTrackStore.get()) return;
  const element = sharedAudioElement();
  if (element.paused) play();
  else element.pause();
}

export function seekAudio(seconds: number): void {
  if (audioPlayerTrackStore.get()) sharedAudioElement().currentTime = seconds;
}

export function cycleAudioRate(): void {
  const { rate } = audioPlayerStateStore.get();
  const next = rates[(rates.indexOf(rate) + 1) % rates.length] ?? 1;
  storedRate.set(next);
  change({ rate: next });
  if (audioPlayerTrackStore.get()) sharedAudioElement().playbackRate = next;
}

export function stopAudioPlayer(): void {
  if (!audioPlayerTrackStore.get()) return;
  const element = sharedAudioElement();
  element.pause();
  element.removeAttribute("src");
  element.load();
  audioPlayerTrackStore.set(null);
  change(silence);
}

// Nobody hears what the one before them listened to.
clientAtom.listen(stopAudioPlayer);
