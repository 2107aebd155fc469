import type { MediaPolicy } from "@proto/ulmera/v1/domain/call_pb";
import {
  DefaultReconnectPolicy,
  type Participant,
  Room,
  RoomEvent,
  setLogLevel,
  Track,
} from "livekit-client";
import { once } from "@/lib/once";
import { isSameList } from "@/lib/same";
import { ValueStore } from "@/lib/store/value-store";
import {
  disconnectReasons,
  type MediaParticipant,
  type MediaRoom,
  type MediaRoomEvent,
  type MediaRoomState,
} from "@/media/media-room";
import { endReadingWithSocket } from "./end-reading";
import { LiveParticipant, LiveSelf } from "./live-participant";
import { playSounds } from "./play-sounds";
import { callRoomOptions } from "./room-options";

setLogLevel("warn");
// The library would wait until a room is collected, and then stop listening for devices: that listener
// holds the room. Without the registry it stops when the room ends.
Room.cleanupRegistry = false;

/**
 * When to look for a lost line again: often for as long as the service keeps somebody's place, and then
 * long enough for one that begins anew. Whoever was away for too long is refused at once.
 */
const retryDelaysMs = [0, 300, ...Array(30).fill(500), ...Array(14).fill(4000)];

type Listener = (event: MediaRoomEvent) => void;

/**
 * A media room over the library. It plays the sound of everybody in it by itself; pictures are shown
 * by whoever attaches them.
 */
export class LiveRoom implements MediaRoom {
  readonly #room: Room;
  readonly #others = new WeakMap<Participant, LiveParticipant>();
  readonly #listeners = new Set<Listener>();
  readonly state = new ValueStore<MediaRoomState>("disconnected");
  readonly local: LiveSelf;
  readonly participants = new ValueStore<readonly MediaParticipant[]>([]);
  readonly speakers = new ValueStore<readonly MediaParticipant[]>([]);
  readonly isSoundOn = new ValueStore(false);
  readonly #sound = new AudioContext();
  /** Firefox refuses to close it again while it still closes. */
  readonly #endSound = once(() => void this.#sound.close());
  #speaking: readonly LiveParticipant[] = [];
  #isClosed = false;

  constructor(policy: MediaPolicy | null) {
    const reconnectPolicy = new DefaultReconnectPolicy(retryDelaysMs);
    this.#sound.onstatechange = () => this.isSoundOn.set(this.#sound.state === "running");
    this.#room = new Room({
      ...callRoomOptions(policy),
      // An element for sound plays nothing louder than it came.
      webAudioMix: { audioContext: this.#sound },
      reconnectPolicy,
    });
    endReadingWithSocket(this.#room);
    this.local = new LiveSelf(
      this.#room.localParticipant,
      () => this.state.get() === "disconnected",
    );
    this.#follow();
    playSounds(this.#room, this.#sound);
  }

  /** Fails when there is no way into the room; listeners hear of that too. */
  async connect(url: string, token: string): Promise<void> {
    addEventListener("pagehide", this.disconnect);
    await this.#room.connect(url, token);
  }

  /** Switches the microphone on. Whoever may only listen isn't even asked for one. */
  async startSpeaking(): Promise<void> {
    const { canPublish, canPublishSources = [] } = this.#room.localParticipant.permissions ?? {};
    const microphone = Track.sourceToProto(Track.Source.Microphone);
    if (canPublish && canPublishSources.includes(microphone)) {
      await this.local.setMicrophoneEnabled(true);
    }
  }

  /** For good. */
  readonly disconnect = async (): Promise<void> => {
    this.#isClosed = true;
    removeEventListener("pagehide", this.disconnect);
    await this.#room.disconnect();
    this.#endSound();
  };

  listen(listener: Listener): () => void {
    const entry = (event: MediaRoomEvent) => listener(event);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  activeDevice(kind: MediaDeviceKind): string | undefined {
    return this.#room.getActiveDevice(kind);
  }

  async switchActiveDevice(kind: MediaDeviceKind, deviceId: string): Promise<void> {
    await this.#room.switchActiveDevice(kind, deviceId);
  }

  #follow(): void {
    const tracksChanged = (participant: Participant) =>
      this.#tell({ type: "tracksChanged", participant: this.#known(participant) });
    this.#room
      .on(RoomEvent.ConnectionStateChanged, (state) => {
        this.state.set(state);
        this.#tell({ type: "stateChanged", state });
      })
      // Who is there is known before sound and pictures find their way: nobody has to make room later.
      .on(RoomEvent.SignalConnected, () => this.#refresh())
      .on(RoomEvent.Connected, () => this.#tell({ type: "connected" }))
      .on(RoomEvent.Reconnected, () => this.#tell({ type: "reconnected" }))
      .on(RoomEvent.Disconnected, (reason) => {
        this.#endSound();
        this.#tell({ type: "disconnected", reason: this.#whyOut(reason) });
      })
      .on(RoomEvent.ParticipantConnected, (participant) => {
        this.#tell({ type: "participantJoined", participant: this.#known(participant) });
      })
      .on(RoomEvent.ParticipantDisconnected, (participant) => {
        this.#tell({ type: "participantLeft", participant: this.#known(participant) });
      })
      .on(RoomEvent.ParticipantAttributesChanged, (_, participant) => {
        this.#tell({ type: "attributesChanged", participant: this.#known(participant) });
      })
      .on(RoomEvent.ParticipantNameChanged, () => this.#refresh())
      .on(RoomEvent.ConnectionQualityChanged, (_, participant) => {
        this.#tell({ type: "qualityChanged", participant: this.#known(participant) });
      })
      .on(RoomEvent.ActiveSpeakersChanged, (speakers) => {
        this.#speaking = speakers.map((speaker) => this.#known(speaker));
        this.#tell({ type: "speakersChanged", speakers: this.#speaking });
      })
      .on(RoomEvent.TrackPublished, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackUnpublished, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackSubscribed, (_, _publication, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackUnsubscribed, (_, _publication, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackMuted, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackUnmuted, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.LocalTrackPublished, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.LocalTrackUnpublished, (_, participant) => tracksChanged(participant))
      .on(RoomEvent.TrackSubscriptionFailed, (trackSid, participant, error) => {
        const known = this.#known(participant);
        this.#tell({
          type: "subscriptionFailed",
          trackSid,
          participant: known,
          reason: error ?? null,
        });
      })
      .on(RoomEvent.MediaDevicesError, (error, kind) => {
        const device = kind === "audioinput" || kind === "videoinput" ? kind : null;
        this.#tell({ type: "deviceFailed", device, error });
      })
      .on(RoomEvent.DataReceived, (bytes, sender) => {
        const participant = sender ? this.#known(sender) : null;
        this.#tell({ type: "dataReceived", bytes, participant });
      });
  }

  /** Without a reason the library has given up; and a page that its browser stops leaves by itself. */
  #whyOut(reason: number | undefined): number {
    if (this.#isClosed) return disconnectReasons.clientInitiated;
    return reason === undefined || reason === disconnectReasons.clientInitiated
      ? disconnectReasons.connectionTimeout
      : reason;
  }

  #known(participant: Participant): LiveParticipant {
    if (participant.isLocal) return this.local;
    const known = this.#others.get(participant) ?? new LiveParticipant(participant);
    this.#others.set(participant, known);
    return known;
  }

  #tell(event: MediaRoomEvent): void {
    this.#refresh();
    for (const listener of [...this.#listeners]) listener(event);
  }

  /** Looks at everybody: there are few, and nobody hears of what hasn't changed. */
  #refresh(): void {
    const others = [...this.#room.remoteParticipants.values()].map((other) => this.#known(other));
    const everybody = this.local.identity ? [this.local, ...others] : [];
    for (const participant of everybody) participant.refresh();
    if (!isSameList(this.participants.get(), everybody)) this.participants.set(everybody);
    // The library says nothing when a speaker leaves in the middle of a word.
    const speakers = this.#speaking.filter((speaker) => everybody.includes(speaker));
    if (!isSameList(this.speakers.get(), speakers)) this.speakers.set(speakers);
  }
}
