/*
 * Holds the state of a call in stores and changes it by plain method calls, without a network.
 * Each participant keeps a reference to its room and takes track numbers and media from it.
 * Changes of tracks all pass through `#setTracks`. Stores are set before the room tells its
 * listeners, so a listener that reads them finds the new state.
 */
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import type {
  AudioProcessor,
  CaptureOptions,
  ConnectionQuality,
  LocalMediaParticipant,
  MediaParticipant,
  MediaRoom,
  MediaRoomEvent,
  MediaRoomState,
  MediaTrack,
  PublishOptions,
  TrackMedia,
  TrackSource,
} from "../media-room";

const isSound = (source: TrackSource) => source === "microphone" || source === "screen_share_audio";

/** Picture or sound of a participant who doesn't exist. */
export class MadeUpMedia implements TrackMedia {
  readonly level = new ValueStore(0);
  readonly sender = undefined;
  processor: AudioProcessor | undefined;
  /** What the page asked for last. */
  volume = 1;
  /**
   * Does nothing until `send` puts in one that changes the track.
   */
  setMuted: (isMuted: boolean) => Promise<void> = async () => {};

  constructor(readonly mediaStreamTrack: MediaStreamTrack) {}

  attach(element: HTMLMediaElement): () => void {
    element.srcObject = new MediaStream([this.mediaStreamTrack]);
    return () => {
      element.srcObject = null;
    };
  }

  async statistics(): Promise<RTCStatsReport | undefined> {
    return undefined;
  }

  /**
   * Nothing gets louder or quieter; the number is kept to be read back, such as 0.35 for 35
   * percent.
   */
  setVolume(volume: number): void {
    this.volume = volume;
  }

  async setProcessor(processor: AudioProcessor): Promise<void> {
    this.processor = processor;
  }

  async stopProcessor(): Promise<void> {
    this.processor = undefined;
  }
}

/** Somebody whom a test or a development page moves. Everybody can do what only the user can. */
export class MadeUpParticipant implements LocalMediaParticipant {
  readonly name: ValueStore<string>;
  readonly attributes = new ValueStore<Readonly<Record<string, string>>>({});
  readonly tracks = new ValueStore<readonly MediaTrack[]>([]);
  readonly isSpeaking = new ValueStore(false);
  readonly quality = new ValueStore<ConnectionQuality>("excellent");

  constructor(
    private readonly room: MadeUpRoom,
    readonly identity: string,
    name: string,
    readonly isLocal: boolean,
  ) {
    this.name = new ValueStore(name);
  }

  /** Sends something, with media or without: then it hasn't reached this page. */
  send(source: TrackSource, fields: Partial<MediaTrack> = {}): MediaTrack {
    // Numbers are counted per room, not per participant: the first track without a sid of its own
    // is TR_0, the next TR_1, whoever sends it.
    const sid = fields.sid ?? `TR_${this.room.nextNumber()}`;
    // The default steps in only for undefined. An explicit null stays null, and the track counts
    // as not subscribed.
    const { media = this.room.makeMedia(source, this) } = fields;
    // Muting by way of the media shows up in the track list like any other change. It goes by sid,
    // so it hits this track even when another has the same source.
    if (media instanceof MadeUpMedia) {
      media.setMuted = async (isMuted) => this.change(sid, { isMuted });
    }
    // The given fields override the defaults above them, while `sid` and `media` come last because
    // they are already settled.
    const track: MediaTrack = {
      name: "",
      source,
      kind: isSound(source) ? "audio" : "video",
      isMuted: false,
      isEnabled: true,
      isSubscribed: media !== null,
      mimeType: isSound(source) ? "audio/opus" : "video/VP8",
      dimensions: isSound(source) ? undefined : { width: 1280, height: 720 },
      layerHeights: [],
      ...fields,
      sid,
      media,
    };
    this.#setTracks([...this.tracks.get(), track]);
    return track;
  }

  /** Mutes the first track of a source, lets it be heard again, or anything else. */
  change(sidOrSource: string, fields: Partial<MediaTrack>): void {
    const found = this.#find(sidOrSource);
    // The track is replaced by a copy, so whoever holds the earlier list still sees the old
    // values. When nothing was found the list keeps its tracks, but listeners are told all the
    // same.
    this.#setTracks(
      this.tracks.get().map((track) => (track === found ? { ...track, ...fields } : track)),
    );
  }

  /** Ends the first track of a source. */
  end(sidOrSource: string): void {
    const found = this.#find(sidOrSource);
    // Unlike `change`, this tells nobody when there is no such track.
    if (found) this.#setTracks(this.tracks.get().filter((track) => track !== found));
  }

  speak(isSpeaking = true): void {
    this.isSpeaking.set(isSpeaking);
    // Gathered anew from everybody's own flag, hence in the order of the participants, not of who
    // spoke first.
    const speakers = this.room.participants.get().filter((each) => each.isSpeaking.get());
    this.room.speakers.set(speakers);
    this.room.tell({ type: "speakersChanged", speakers });
  }

  connect(quality: ConnectionQuality): void {
    this.quality.set(quality);
    this.room.tell({ type: "qualityChanged", participant: this });
  }

  setMicrophoneEnabled(isEnabled: boolean): Promise<void> {
    return this.#switch("microphone", isEnabled);
  }

  setCameraEnabled(isEnabled: boolean): Promise<void> {
    return this.#switch("camera", isEnabled);
  }

  async setScreenShareEnabled(
    isEnabled: boolean,
    _capture?: CaptureOptions,
    _publish?: PublishOptions,
  ): Promise<void> {
    // Switching off ends the track instead of muting it, and switching on twice sends only one.
    if (!isEnabled) this.end("screen_share");
    else if (!this.#find("screen_share")) this.send("screen_share");
  }

  async publishTrack(
    mediaStreamTrack: MediaStreamTrack,
    { source = "unknown", name = "" }: PublishOptions = {},
  ): Promise<MediaTrack> {
    return this.send(source, { name, media: new MadeUpMedia(mediaStreamTrack) });
  }

  async unpublishTrack(mediaStreamTrack: MediaStreamTrack): Promise<void> {
    const isIt = ({ media }: MediaTrack) => media?.mediaStreamTrack === mediaStreamTrack;
    // Goes by the browser's track rather than by sid, so every entry that carries it is removed.
    this.#setTracks(this.tracks.get().filter((track) => !isIt(track)));
  }

  async setAttributes(attributes: Record<string, string>): Promise<void> {
    const merged = Object.entries({ ...this.attributes.get(), ...attributes });
    // An empty value deletes its attribute: { a: "1", b: "2" } changed by { a: "" } leaves { b:
    // "2" }.
    this.attributes.set(Object.fromEntries(merged.filter(([, value]) => value !== "")));
    this.room.tell({ type: "attributesChanged", participant: this });
  }

  async publishData(bytes: Uint8Array): Promise<void> {
    this.room.sent.push(bytes);
  }

  #find(sidOrSource: string): MediaTrack | undefined {
    // Tracks are searched in the order they were sent. Of two with the same source, the later one
    // can be reached only by its sid.
    return this.tracks
      .get()
      .find(({ sid, source }) => sid === sidOrSource || source === sidOrSource);
  }

  async #switch(source: TrackSource, isEnabled: boolean): Promise<void> {
    // A track that exists is muted and keeps its sid. Switching off what was never sent does
    // nothing.
    if (this.#find(source)) this.change(source, { isMuted: !isEnabled });
    else if (isEnabled) this.send(source);
  }

  #setTracks(tracks: readonly MediaTrack[]): void {
    this.tracks.set(tracks);
    this.room.tell({ type: "tracksChanged", participant: this });
  }
}

/** A media room without a media server, for tests and development pages. */
export class MadeUpRoom implements MediaRoom {
  readonly state = new ValueStore<MediaRoomState>("connected");
  readonly participants: ValueStore<readonly MediaParticipant[]>;
  readonly speakers = new ValueStore<readonly MediaParticipant[]>([]);
  readonly isSoundOn = new ValueStore(true);
  readonly local: MadeUpParticipant;
  readonly devices = new TableStore<string>();
  /** The data messages that left this page. */
  readonly sent: Uint8Array[] = [];
  readonly #listeners = new Set<(event: MediaRoomEvent) => void>();
  #count = 0;

  /** `makeMedia` gives tracks a picture or a sound; without it none reaches the page. */
  constructor(
    self: { readonly identity: string; readonly name: string },
    readonly makeMedia: (source: TrackSource, from: MediaParticipant) => TrackMedia | null = () =>
      null,
  ) {
    // The user is made first and opens the list; `join` appends, so the user stays in front.
    this.local = new MadeUpParticipant(this, self.identity, self.name, true);
    this.participants = new ValueStore<readonly MediaParticipant[]>([this.local]);
  }

  join(identity: string, name = ""): MadeUpParticipant {
    const participant = new MadeUpParticipant(this, identity, name, false);
    this.participants.set([...this.participants.get(), participant]);
    this.tell({ type: "participantJoined", participant });
    return participant;
  }

  leave(participant: MediaParticipant): void {
    this.participants.set(this.participants.get().filter((each) => each !== participant));
    // Who leaves while speaking is taken from the speakers too, though only "participantLeft" is
    // told.
    this.speakers.set(this.speakers.get().filter((each) => each !== participant));
    this.tell({ type: "participantLeft", participant });
  }

  changeState(state: MediaRoomState): void {
    this.state.set(state);
    this.tell({ type: "stateChanged", state });
  }

  tell(event: MediaRoomEvent): void {
    // Goes through a copy, so a listener added meanwhile waits for the next event, and one removed
    // meanwhile still gets this one.
    for (const listener of [...this.#listeners]) listener(event);
  }

  listen(listener: (event: MediaRoomEvent) => void): () => void {
    // The same function added twice is called once per event, and the first removal ends it.
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  nextNumber(): number {
    return this.#count++;
  }

  activeDevice(kind: MediaDeviceKind): string | undefined {
    return this.devices.get(kind);
  }

  /**
   * Only noted for `activeDevice` to return; no event is told.
   */
  async switchActiveDevice(kind: MediaDeviceKind, deviceId: string): Promise<void> {
    this.devices.setKey(kind, deviceId);
  }

  async disconnect(): Promise<void> {
    // Listeners hear "stateChanged" first and "disconnected" after it. The participants stay in
    // the list.
    this.changeState("disconnected");
    this.tell({ type: "disconnected", reason: 1 });
  }
}
