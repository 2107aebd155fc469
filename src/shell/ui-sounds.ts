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

const players = new Map<string, HTMLAudioElement>();

/** Each sound keeps its own, which loads nothing before it is heard. */
function playerOf(address: string): HTMLAudioElement {
  const known = players.get(address);
  if (known) return known;
  const player = new Audio();
  player.preload = "none";
  player.src = address;
  players.set(address, player);
  return player;
}

function playFromStart(player: HTMLAudioElement): void {
  // Whatever failed to load once would stay silent.
  if (player.error) player.load();
  player.currentTime = 0;
  // Browsers refuse sounds until the page has been touched.
  player.play().catch(() => {});
}

class UiSound {
  #playedAt = Number.NEGATIVE_INFINITY;

  constructor(readonly address: string) {}

  play(volume = 0.2): void {
    // Some phones ignore the volume of an element: there only silence makes it quiet.
    if (loudness(volume) === 0) return;
    const now = performance.now();
    if (now - this.#playedAt < shortestPauseMs) return;
    this.#playedAt = now;
    const player = playerOf(this.address);
    player.volume = loudness(volume);
    playFromStart(player);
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

/** Safari plays at any time what has begun to load during a press, and nothing else. */
function unlock(): void {
  // Not every key counts, nor does a press that code has made up.
  if (globalThis.navigator.userActivation?.isActive === false) return;
  for (const press of presses) removeEventListener(press, unlock, true);
  for (const address of [ringtone, ...Object.values(uiSounds).map((sound) => sound.address)]) {
    const player = playerOf(address);
    if (player.paused) player.load();
  }
}
const presses = ["click", "keydown"];
for (const press of presses) globalThis.addEventListener?.(press, unlock, true);

let ringing: { player: HTMLAudioElement; stopFollowing: () => void } | null = null;

/** Rings until it is stopped, a coming call and one that nobody has answered yet alike. */
export function startRingtone(volume = 0.8): void {
  if (ringing) return;
  const player = playerOf(ringtone);
  player.loop = true;
  // It lasts long enough for somebody to reach for the volume.
  const stopFollowing = uiSoundVolume.subscribe(() => {
    player.volume = loudness(volume);
    player.muted = player.volume === 0;
  });
  ringing = { player, stopFollowing };
  playFromStart(player);
}

export function stopRingtone(): void {
  if (!ringing) return;
  const { player, stopFollowing } = ringing;
  ringing = null;
  stopFollowing();
  player.pause();
}
