import type { ScreenShareCaptureOptions, TrackPublishOptions } from "livekit-client";
import { type Readable, ValueStore } from "@/lib/store/value-store";

/**
 * The media room of a call, as everything but `calls/room` knows it: no screen touches the media
 * library (of which this file only borrows the types of two lists of options). What changes is a
 * store of its own, so that one person who speaks draws one tile.
 */
export interface MediaRoom {
  readonly state: Readable<MediaRoomState>;
  readonly local: LocalMediaParticipant;
  /** The local one first, then the others as the room lists them; each identity once. */
  readonly participants: Readable<readonly MediaParticipant[]>;
  /** Who speaks now, the loudest first. */
  readonly speakers: Readable<readonly MediaParticipant[]>;
  /** False while the browser neither plays nor changes sound: until somebody presses something. */
  readonly isSoundOn: Readable<boolean>;
  /** What happens once and leaves no state behind. Stores hold the news before listeners hear it. */
  listen(listener: (event: MediaRoomEvent) => void): () => void;
  /** The device that the room uses; undefined while it leaves the choice to the system. */
  activeDevice(kind: MediaDeviceKind): string | undefined;
  /** Goes on with another device at once, also in the middle of a word. */
  switchActiveDevice(kind: MediaDeviceKind, deviceId: string): Promise<void>;
  disconnect(): Promise<void>;
}

/** Media goes on while the state is "signalReconnecting". */
export type MediaRoomState =
  "disconnected" | "connecting" | "connected" | "reconnecting" | "signalReconnecting";

export type MediaRoomEvent =
  | { readonly type: "connected" | "reconnected" }
  | { readonly type: "stateChanged"; readonly state: MediaRoomState }
  /** `reason` as the media server numbers it, see `disconnectReasons`; null when none is known. */
  | { readonly type: "disconnected"; readonly reason: number | null }
  | {
      readonly type: "participantJoined" | "participantLeft";
      readonly participant: MediaParticipant;
    }
  | { readonly type: "attributesChanged"; readonly participant: MediaParticipant }
  | { readonly type: "qualityChanged"; readonly participant: MediaParticipant }
  | { readonly type: "speakersChanged"; readonly speakers: readonly MediaParticipant[] }
  /** A track came, went, was muted or unmuted, or began or ceased to reach this page. */
  | { readonly type: "tracksChanged"; readonly participant: MediaParticipant }
  | {
      readonly type: "subscriptionFailed";
      readonly trackSid: string;
      readonly participant: MediaParticipant;
      readonly reason: number | null;
    }
  /** Without a device when it was the screen, which people may also just not choose. */
  | {
      readonly type: "deviceFailed";
      readonly device: "audioinput" | "videoinput" | null;
      readonly error: Error;
    }
  /** Without a participant when the sender isn't known here. */
  | {
      readonly type: "dataReceived";
      readonly bytes: Uint8Array;
      readonly participant: MediaParticipant | null;
    };

export const disconnectReasons = {
  /** The page's own doing. */
  clientInitiated: 1,
  /** The same person joined from elsewhere. */
  duplicateIdentity: 2,
  participantRemoved: 4,
  /** The call is gone, as with its chat. */
  roomDeleted: 5,
  /** The line was lost for too long. */
  connectionTimeout: 14,
} as const;

/** Somebody in the room. The same object from coming to going. */
export interface MediaParticipant {
  /** The id of the user (also of a guest) as text. */
  readonly identity: string;
  readonly isLocal: boolean;
  /** As the media server has it; "" when it has none. */
  readonly name: Readable<string>;
  readonly attributes: Readable<Readonly<Record<string, string>>>;
  /** In the order in which they were published. A track that changes is a new record. */
  readonly tracks: Readable<readonly MediaTrack[]>;
  readonly isSpeaking: Readable<boolean>;
  readonly quality: Readable<ConnectionQuality>;
}

export type ConnectionQuality = "poor" | "good" | "excellent" | "lost" | "unknown";

export type TrackSource =
  "microphone" | "camera" | "screen_share" | "screen_share_audio" | "unknown";

/** What is known of something that a participant sends, whether or not it reaches this page. */
export type MediaTrack = {
  readonly sid: string;
  /** Sounds of the soundboard say here what they are. */
  readonly name: string;
  readonly source: TrackSource;
  readonly kind: "audio" | "video";
  readonly isMuted: boolean;
  /** Off when this page doesn't want it. */
  readonly isEnabled: boolean;
  readonly isSubscribed: boolean;
  readonly mimeType: string | undefined;
  /** As published; undefined for sound. */
  readonly dimensions: { readonly width: number; readonly height: number } | undefined;
  /** The heights that the server announces for a video of somebody else, as it lists them. */
  readonly layerHeights: readonly number[];
  /** Sound or picture itself, the same object for as long as it runs; null while none is here. */
  readonly media: TrackMedia | null;
};

export interface TrackMedia {
  /** Another one after a change of the device. */
  readonly mediaStreamTrack: MediaStreamTrack;
  /** Shows or plays it in the element, until the function that comes back is called. */
  attach(element: HTMLMediaElement): () => void;
  /** From 0 to 1, measured while somebody listens. Always 0 for a video. */
  readonly level: Readable<number>;
  statistics(): Promise<RTCStatsReport | undefined>;
  /** Of somebody else's sound: 1 plays it as it came, 2 twice as loud. */
  setVolume(volume: number): void;
  /** The rest is for what this page sends; with others it does nothing. */
  readonly sender: RTCRtpSender | undefined;
  setMuted(isMuted: boolean): Promise<void>;
  readonly processor: AudioProcessor | undefined;
  setProcessor(processor: AudioProcessor): Promise<void>;
  stopProcessor(): Promise<void>;
}

export type AudioProcessorOptions = {
  readonly track: MediaStreamTrack;
  readonly audioContext?: AudioContext;
};

/** Stands between the microphone and the room, which sends `processedTrack` in its place. */
export interface AudioProcessor {
  readonly name: string;
  processedTrack?: MediaStreamTrack | undefined;
  init(options: AudioProcessorOptions): Promise<void>;
  /** The microphone is another one now. */
  restart(options: AudioProcessorOptions): Promise<void>;
  destroy(): Promise<void>;
}

export type CaptureOptions = ScreenShareCaptureOptions;
export type PublishOptions = Omit<TrackPublishOptions, "source"> & {
  readonly source?: TrackSource;
  /** Taken back with the shared screen, as its own sound is. */
  readonly isOfScreen?: boolean;
};

/** What the user does in the room. Each of these fails when a device or the room refuses. */
export interface LocalMediaParticipant extends MediaParticipant {
  setMicrophoneEnabled(isEnabled: boolean): Promise<void>;
  setCameraEnabled(isEnabled: boolean): Promise<void>;
  /** Captures nothing when the room is over before the user has chosen. */
  setScreenShareEnabled(
    isEnabled: boolean,
    capture?: CaptureOptions,
    publish?: PublishOptions,
  ): Promise<void>;
  publishTrack(track: MediaStreamTrack, options?: PublishOptions): Promise<MediaTrack>;
  /** Takes it back and leaves the track itself running. */
  unpublishTrack(track: MediaStreamTrack): Promise<void>;
  /** Sets the given ones and leaves the others; "" removes one. */
  setAttributes(attributes: Record<string, string>): Promise<void>;
  /** To everybody. What isn't `isReliable` may get lost, but never waits. */
  publishData(bytes: Uint8Array, options: { readonly isReliable: boolean }): Promise<void>;
}

/** The room that this page is in, from before it connects until its call is over. */
export const mediaRoomStore = new ValueStore<MediaRoom | null>(null);

/** The participant's first track of a source. */
export const trackOf = (
  participant: MediaParticipant,
  source: TrackSource,
): MediaTrack | undefined => participant.tracks.get().find((track) => track.source === source);

/** Whether something of that source is sent and neither muted nor switched off. */
export function isSending(participant: MediaParticipant, source: TrackSource): boolean {
  const track = trackOf(participant, source);
  return track !== undefined && !track.isMuted && track.isEnabled;
}
