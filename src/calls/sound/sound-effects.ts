import { ulmera } from "@/client/current-client";
import { type MediaRoom, mediaRoomStore } from "@/media/media-room";
import { soundEffectTrackName } from "@/schema/call-media";
import { pageLog } from "@/telemetry/page-log";
import { DEFAULT_SOUND_EMOJI } from "./sound-label";

/** A sound that can be played in a call. */
export type CallSound = {
  readonly packId: string;
  readonly fileId: string;
  readonly label: string;
  readonly source: "chat" | "personal";
};

/**
 * Others begin to hear a track a moment after it is published, and hear it a moment later than it was
 * sent: of a short sound nothing would be left.
 */
const leadSeconds = 0.35;
const tailMs = 300;

let context: AudioContext | undefined;

function effectAudioContext(): AudioContext {
  if (!context || context.state === "closed") context = new AudioContext();
  return context;
}

/** By file, for as long as the page lives. */
const soundBytesCache = new Map<string, ArrayBuffer>();

/** A copy, because decoding takes the bytes away. */
async function fetchSoundBytes(fileId: string): Promise<ArrayBuffer> {
  const known = soundBytesCache.get(fileId);
  if (known) return known.slice(0);
  const response = await fetch(await ulmera().media.downloadUrl(fileId, "original"));
  if (!response.ok) throw new Error(`sound: status ${response.status}`);
  const bytes = await response.arrayBuffer();
  soundBytesCache.set(fileId, bytes);
  return bytes.slice(0);
}

/** Plays a sound from now on, or a little later, until it ends or the user leaves the room. */
function playBuffer(buffer: AudioBuffer, output: AudioNode, room: MediaRoom, delay = 0) {
  const { context: audio } = output;
  const source = new AudioBufferSourceNode(audio, { buffer });
  const stopWatching = mediaRoomStore.listen((current) => current !== room && source.stop());
  source.connect(output);
  source.start(audio.currentTime + delay);
  return new Promise<void>((resolve) => {
    source.onended = () => {
      stopWatching();
      resolve();
    };
  });
}

/** Plays sounds here and to everybody in the room, one at a time. */
export class SoundEffectPlayer {
  /** Where a sound still plays. Whoever has left can play the next one elsewhere. */
  #busyIn: MediaRoom | null = null;

  /** What can't be played stays silent, and the next sound has its turn. */
  async play(sound: CallSound): Promise<void> {
    const room = mediaRoomStore.get();
    if (!room || this.#busyIn === room) return;
    this.#busyIn = room;
    try {
      await playInto(room, sound);
    } catch (error) {
      pageLog("web", "debug", "[soundboard] a sound didn't play", { error: String(error) });
    } finally {
      if (this.#busyIn === room) this.#busyIn = null;
    }
  }
}

async function playInto(room: MediaRoom, { fileId, label }: CallSound): Promise<void> {
  const audio = effectAudioContext();
  // Without a press some browsers keep it asleep.
  if (audio.state === "suspended") await audio.resume().catch(() => {});
  const buffer = await audio.decodeAudioData(await fetchSoundBytes(fileId));
  if (mediaRoomStore.get() !== room) return;
  void playBuffer(buffer, audio.destination, room);

  const output = audio.createMediaStreamDestination();
  const [track] = output.stream.getAudioTracks();
  if (!track) return;
  const name = soundEffectTrackName({ emoji: DEFAULT_SOUND_EMOJI, name: label || "sound" });
  await room.local.publishTrack(track, { name, source: "screen_share_audio" });
  try {
    if (mediaRoomStore.get() !== room) return;
    await playBuffer(buffer, output, room, leadSeconds);
    await new Promise((resolve) => setTimeout(resolve, tailMs));
  } finally {
    await room.local.unpublishTrack(track).finally(() => track.stop());
  }
}
