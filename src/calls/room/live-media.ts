/*
 * Wraps the library's tracks in the one shape that the rest of the page uses, with a class for
 * what arrives and one for what is sent. `mediaOf` is the only way in: it picks the class and
 * hands out the same wrapper for the same track. What makes no sense for a direction is still
 * there but does nothing, so callers needn't ask which one they hold.
 */
import {
  isAudioTrack,
  isLocalTrack,
  type LocalTrack,
  type RemoteTrack,
  type Track,
} from "livekit-client";
import { AudioLevel } from "@/media/audio-level";
import type { AudioProcessor, TrackMedia } from "@/media/media-room";

/** Something that comes from another person. */
class RemoteMedia implements TrackMedia {
  readonly #track: RemoteTrack;
  readonly level: AudioLevel;
  readonly sender = undefined;
  readonly processor = undefined;

  constructor(track: RemoteTrack) {
    this.#track = track;
    this.level = new AudioLevel(() => track.mediaStreamTrack);
  }

  get mediaStreamTrack(): MediaStreamTrack {
    return this.#track.mediaStreamTrack;
  }

  attach(element: HTMLMediaElement): () => void {
    return attach(this.#track, element);
  }

  statistics(): Promise<RTCStatsReport | undefined> {
    return this.#track.getRTCStatsReport();
  }

  setVolume(volume: number): void {
    // The library forgets a zero, and plays at full volume whenever its sound begins anew.
    if (isAudioTrack(this.#track)) this.#track.setVolume(volume || Number.MIN_VALUE);
  }

  /**
   * Muting and processing belong to the sending side. These resolve at once and change nothing.
   */
  async setMuted(): Promise<void> {}
  async setProcessor(): Promise<void> {}
  async stopProcessor(): Promise<void> {}
}

/** Something that this page sends. */
class LocalMedia implements TrackMedia {
  readonly #track: LocalTrack;
  readonly level: AudioLevel;

  constructor(track: LocalTrack) {
    this.#track = track;
    // A function rather than the track itself: the library can put another `MediaStreamTrack` in
    // place, for instance when the device changes.
    this.level = new AudioLevel(() => track.mediaStreamTrack);
  }

  get mediaStreamTrack(): MediaStreamTrack {
    return this.#track.mediaStreamTrack;
  }

  /**
   * Read anew each time, since a track has no sender until it is published. `statistics` gives
   * undefined until then.
   */
  get sender(): RTCRtpSender | undefined {
    return this.#track.sender;
  }

  get processor(): AudioProcessor | undefined {
    return this.#track.getProcessor() as AudioProcessor | undefined;
  }

  attach(element: HTMLMediaElement): () => void {
    return attach(this.#track, element);
  }

  async statistics(): Promise<RTCStatsReport | undefined> {
    return this.#track.sender?.getStats();
  }

  setVolume(): void {}

  async setMuted(isMuted: boolean): Promise<void> {
    await (isMuted ? this.#track.mute() : this.#track.unmute());
  }

  async setProcessor(processor: AudioProcessor): Promise<void> {
    // A processor for sound is passed over without an error when the track is a picture.
    if (isAudioTrack(this.#track)) await this.#track.setProcessor(processor);
  }

  stopProcessor(): Promise<void> {
    return this.#track.stopProcessor();
  }
}

function attach(track: Track, element: HTMLMediaElement): () => void {
  track.attach(element);
  // Detaches this one element; others that show the same track go on.
  return () => void track.detach(element);
}

/**
 * Weak keys let a wrapper go together with its track, although the wrapper itself refers to the
 * track.
 */
const known = new WeakMap<Track, TrackMedia>();

/** The same object for as long as the track runs. */
export function mediaOf(track: LocalTrack | RemoteTrack): TrackMedia {
  // A new wrapper at each call would make every track record look changed whenever a participant
  // is refreshed.
  const media =
    known.get(track) ?? (isLocalTrack(track) ? new LocalMedia(track) : new RemoteMedia(track));
  known.set(track, media);
  return media;
}
