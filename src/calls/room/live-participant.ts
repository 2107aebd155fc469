/*
 * Turns the library's participants into stores that the page can watch. `refresh` copies the
 * present state into them and keeps old objects wherever nothing has changed, so that watchers
 * stay quiet. The user's own participant adds sending: microphone, camera, screen and other
 * tracks. It also remembers which tracks belong to the shared screen, and stops devices that open
 * when the room is already over.
 */
import {
  type LocalParticipant,
  type LocalTrack,
  type LocalTrackPublication,
  type Participant,
  ParticipantEvent,
  type RemoteTrack,
  Track,
  type TrackPublication,
  type TrackPublishOptions,
} from "livekit-client";
import { isSameList, isSameRecord } from "@/lib/same";
import { ValueStore } from "@/lib/store/value-store";
import type {
  CaptureOptions,
  ConnectionQuality,
  LocalMediaParticipant,
  MediaParticipant,
  MediaTrack,
  PublishOptions,
  TrackSource,
} from "@/media/media-room";
import { mediaOf } from "./live-media";

const noHeights: readonly number[] = [];

function trackFrom(publication: TrackPublication): MediaTrack {
  const { trackSid, trackName, source, kind, track, dimensions, trackInfo } = publication;
  const { isMuted, isEnabled, isSubscribed, mimeType, isLocal } = publication;
  // Only tracks of others report heights. Layers of 180, 360 and 720 give a list of those three; a
  // track without layers gets the shared empty list.
  const layers = isLocal ? [] : (trackInfo?.layers ?? []);
  return {
    sid: trackSid,
    name: trackName,
    source: source as TrackSource,
    kind: kind as MediaTrack["kind"],
    ...{ isMuted, isEnabled, isSubscribed, mimeType },
    dimensions: kind === "video" ? dimensions : undefined,
    layerHeights: layers.length > 0 ? layers.map(({ height }) => height) : noHeights,
    media: track ? mediaOf(track as LocalTrack | RemoteTrack) : null,
  };
}

/** Keeps the old lists of a track that hasn't changed, so that the record counts as the same. */
function isSameTrack(before: MediaTrack, now: MediaTrack): boolean {
  const { dimensions, layerHeights } = now;
  // Compared by number, because an equal size may come in a new object. Two missing sizes count as
  // equal too.
  const hasSameSize =
    before.dimensions?.width === dimensions?.width &&
    before.dimensions?.height === dimensions?.height;
  const kept = { dimensions: before.dimensions, layerHeights: before.layerHeights };
  return (
    hasSameSize &&
    isSameList(before.layerHeights, layerHeights) &&
    isSameRecord(before, { ...now, ...kept })
  );
}

/** Somebody in the room, as the library shows them. It doesn't look by itself: `refresh` does. */
export class LiveParticipant implements MediaParticipant {
  readonly #participant: Participant;
  readonly name = new ValueStore("");
  readonly attributes = new ValueStore<Readonly<Record<string, string>>>({});
  readonly tracks = new ValueStore<readonly MediaTrack[]>([]);
  readonly isSpeaking = new ValueStore(false);
  readonly quality = new ValueStore<ConnectionQuality>("unknown");

  constructor(participant: Participant) {
    this.#participant = participant;
    this.refresh();
  }

  get identity(): string {
    return this.#participant.identity;
  }

  get isLocal(): boolean {
    return this.#participant.isLocal;
  }

  /**
   * Safe to repeat after any event: lists and records are compared by content before they are set.
   * Whoever changes the library's participant has to see to it that this runs afterwards, or the
   * stores keep the old state.
   */
  refresh(): void {
    const { name = "", attributes, isSpeaking, connectionQuality } = this.#participant;
    this.name.set(name);
    if (!isSameRecord(this.attributes.get(), attributes)) this.attributes.set(attributes);
    this.isSpeaking.set(isSpeaking);
    this.quality.set(connectionQuality);
    const before = this.tracks.get();
    const now = this.#participant.getTrackPublications().map((publication) => {
      const track = trackFrom(publication);
      // Takes the old record if one still fits. When one of two tracks is muted, that one gets a
      // new record and the other keeps its own, so only the first looks changed to a view.
      return before.find((old) => isSameTrack(old, track)) ?? track;
    });
    if (!isSameList(before, now)) this.tracks.set(now);
  }
}

/** The user. */
export class LiveSelf extends LiveParticipant implements LocalMediaParticipant {
  readonly #participant: LocalParticipant;
  /** The sound of the shared screen. Sounds of programs and of the soundboard have the same source. */
  readonly #ofScreen = new WeakSet<MediaStreamTrack>();
  /** While the user chooses a screen, and until the others see it. */
  #sharing: Promise<void> | null = null;

  constructor(
    participant: LocalParticipant,
    private readonly isOver: () => boolean,
  ) {
    // This already runs `refresh`, before the fields of this class exist. It works because
    // `refresh` reads the private field of the base class, which is separate from the one here
    // despite the same name. An override that touched fields of this class would throw.
    super(participant);
    this.#participant = participant;
    // The library would keep a microphone or a camera that opens when the call is over.
    const open = participant.createTracks.bind(participant);
    // `open` was bound before the replacement, so this calls the library's own method and not
    // itself.
    participant.createTracks = async (options) => this.#unlessOver(await open(options));
  }

  /** The user may have hung up while the system asked them, or woke the device. */
  #unlessOver(tracks: LocalTrack[]): LocalTrack[] {
    // A `LiveRoom` also counts as over before it first connects, so devices have to be opened
    // after that. The empty list lets callers go on with nothing to publish.
    if (!this.isOver()) return tracks;
    for (const track of tracks) track.stop();
    return [];
  }

  async setMicrophoneEnabled(isEnabled: boolean): Promise<void> {
    await this.#participant.setMicrophoneEnabled(isEnabled);
  }

  async setCameraEnabled(isEnabled: boolean): Promise<void> {
    await this.#participant.setCameraEnabled(isEnabled);
  }

  async setScreenShareEnabled(
    isEnabled: boolean,
    capture?: CaptureOptions,
    publish?: PublishOptions,
  ): Promise<void> {
    if (!isEnabled) return this.#stopSharing();
    // Whoever already shares keeps the present screen; new options don't take effect.
    if (this.#participant.isScreenShareEnabled) return;
    // A second call while the picker is open joins the first and its options go unused, so there
    // is never a second picker. The field is cleared after a failure as well, so the user can try
    // again.
    this.#sharing ??= this.#share(capture, publish).finally(() => {
      this.#sharing = null;
    });
    await this.#sharing;
  }

  async #share(capture?: CaptureOptions, publish?: PublishOptions): Promise<void> {
    let tracks: LocalTrack[];
    try {
      tracks = this.#unlessOver(await this.#participant.createScreenTracks({ ...capture }));
    } catch (error) {
      // The room passes this on to its listeners as `deviceFailed`, without a device. The caller
      // gets the same error by the throw.
      this.#participant.emit(ParticipantEvent.MediaDevicesError, error as Error);
      throw error;
    }
    try {
      // Marked before anything is published, so that `#stopSharing` below recognises the sound
      // even if only part of the sharing succeeded.
      for (const { mediaStreamTrack } of tracks) this.#ofScreen.add(mediaStreamTrack);
      const options = optionsFrom(publish);
      await Promise.all(tracks.map((track) => this.#participant.publishTrack(track, options)));
    } catch (error) {
      // Picture and sound are published side by side, so one may be through when the other fails.
      // All captures are stopped first, then whatever was published is withdrawn. The caller hears
      // of the first error, not of one from the cleanup.
      for (const track of tracks) track.stop();
      await this.#stopSharing().catch(() => {}); // Whatever of it had got through.
      throw error;
    }
  }

  /** Exactly what came with the screen: the library would take the first sound that looks like it. */
  async #stopSharing(): Promise<void> {
    // The picture is known by its source, the sound by its mark. A sound from the soundboard has
    // the same source as the screen's but no mark, so it plays on. Publications without a track
    // are passed over.
    const tracks = this.#participant.getTrackPublications().flatMap(({ source, track }) => {
      const isIt =
        source === Track.Source.ScreenShare ||
        (track !== undefined && this.#ofScreen.has(track.mediaStreamTrack));
      return track && isIt ? [track as LocalTrack] : [];
    });
    await Promise.all(tracks.map((track) => this.#participant.unpublishTrack(track)));
  }

  async publishTrack(track: MediaStreamTrack, options?: PublishOptions): Promise<MediaTrack> {
    // With the mark, the track goes when the sharing of the screen stops, just like one captured
    // here.
    if (options?.isOfScreen) this.#ofScreen.add(track);
    const published = await this.#participant.publishTrack(track, optionsFrom(options));
    return this.#recordOf(published);
  }

  async unpublishTrack(track: MediaStreamTrack): Promise<void> {
    // The false keeps the library from stopping the track, which belongs to the caller and may
    // still be in use.
    await this.#participant.unpublishTrack(track, false);
  }

  setAttributes(attributes: Record<string, string>): Promise<void> {
    return this.#participant.setAttributes(attributes);
  }

  publishData(bytes: Uint8Array, { isReliable }: { readonly isReliable: boolean }): Promise<void> {
    // The library wants bytes that no other thread can change.
    return this.#participant.publishData(new Uint8Array(bytes), { reliable: isReliable });
  }

  #recordOf(publication: LocalTrackPublication): MediaTrack {
    // The store may not know the new publication yet. After the refresh, the caller gets the very
    // record that watchers of `tracks` see; a fresh one is made only if none is found.
    this.refresh();
    const record = this.tracks.get().find(({ sid }) => sid === publication.trackSid);
    return record ?? trackFrom(publication);
  }
}

/**
 * Takes out `isOfScreen`, which means something only to this page, and passes on the rest. Missing
 * options become an empty object.
 */
const optionsFrom = ({ isOfScreen: _, ...options }: PublishOptions = {}): TrackPublishOptions =>
  options as TrackPublishOptions & { source?: Track.Source };
