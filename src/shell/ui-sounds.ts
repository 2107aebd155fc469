import { clamp } from "@/lib/clamp";
import { PersistedValue } from "@/lib/store/persisted-value";
import ringtone from "./sounds/in_out_coming_call.mp3?no-inline";
import join from "./sounds/join_room.mp3?no-inline";
import leave from "./sounds/leave_room.mp3?no-inline";
import messageReceived from "./sounds/message_received.mp3?no-inline";
import messageSent from "./sounds/message_sent.mp3?no-inline";
import micOff from "./sounds/mic_off.mp3?no-inline";
import micOn from "./sounds/mic_on.mp3?no-inline";
import gameStart from "./sounds/someone_starts_game.mp3?no-inline";

/** How loud the interface is, from 0 to 1; follows the other tabs. */
export const uiSoundVolume = new PersistedValue<number>("ulmera:ui-sound-volume", {
  parse: (text) => {
    const volume = text ? Number(text) : Number.NaN;
    return Number.isFinite(volume) ? clamp(volume, 0, 1) : 0.5;
  },
  format: String,
});

export const setUiSoundVolume = (volume: number): void => uiSoundVolume.set(clamp(volume, 0, 1));

/** At the middle volume of the interface a sound is as loud as it is asked for. */
const loudness = (volume: number) => clamp(clamp(volume, 0, 1) * uiSoundVolume.get() * 2, 0, 1);

/** Many messages at once are one sound, not as many on top of each other. */
const shortestPauseMs = 200;

/** Sounds on their way: an element that nobody holds may fall silent. */
const playing = new Set<HTMLAudioElement>();

class UiSound {
  #playedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly address: string) {}

  play(volume = 0.2): void {
    // Some phones ignore the volume of an element: there only silence makes it quiet.
    if (loudness(volume) === 0) return;
    const now = performance.now();
    if (now - this.#playedAt < shortestPauseMs) return;
    this.#playedAt = now;
    const audio = new Audio(this.address);
    const forget = () => playing.delete(audio);
    audio.volume = loudness(volume);
    audio.onended = forget;
    playing.add(audio);
    // Browsers refuse sounds until the page has been touched.
    audio.play().catch(forget);
  }
}

export const uiSounds = {
  join: new UiSound(join),
  leave: new UiSound(leave),
  micOff: new UiSound(micOff),
  micOn: new UiSound(micOn),
  messageReceived: new UiSound(messageReceived),
  messageSent: new UiSound(messageSent),
  gameStart: new UiSound(gameStart),
};

let ringing: { audio: HTMLAudioElement; stopFollowing: () => void } | null = null;

/** Rings until it is stopped, a coming call and one that nobody has answered yet alike. */
export function startRingtone(volume = 0.8): void {
  if (ringing) return;
  const audio = new Audio(ringtone);
  audio.loop = true;
  // It lasts long enough for somebody to reach for the volume.
  const stopFollowing = uiSoundVolume.subscribe(() => {
    audio.volume = loudness(volume);
    audio.muted = audio.volume === 0;
  });
  ringing = { audio, stopFollowing };
  // Browsers refuse sounds until the page has been touched.
  audio.play().catch(() => {});
}

export function stopRingtone(): void {
  if (!ringing) return;
  const { audio, stopFollowing } = ringing;
  ringing = null;
  stopFollowing();
  audio.pause();
  audio.currentTime = 0;
}
