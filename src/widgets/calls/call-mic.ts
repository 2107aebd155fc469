import { ValueStore } from "@/lib/store/value-store";
import { belongsToText, hotkeyOverrides, matchHotkey } from "@/shell/navigation/hotkeys";
import { uiSounds } from "@/shell/ui-sounds";

/** The first states of a room that has just connected are no changes: nobody wants to hear them. */
const quietMs = 1000;
const cueVolume = 0.2;

/** Whether the microphone of the running call is off. Keeps its last value after the call. */
export const micMutedStore = new ValueStore(false);

let toggle: (() => void) | null = null;
let hasCues = false;
let timer: ReturnType<typeof setTimeout> | undefined;

function toggleByKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.repeat) return;
  if (!matchHotkey(event, hotkeyOverrides.get(), (id) => id === "call.toggleMic")) return;
  if (belongsToText(event)) return;
  event.preventDefault();
  toggle?.();
}

/** The room of the call tells how to switch its microphone; null when it closes. */
export function registerMicToggle(newToggle: (() => void) | null): void {
  toggle = newToggle;
  // Only once, however often it is added.
  if (toggle) globalThis.addEventListener?.("keydown", toggleByKey);
  else globalThis.removeEventListener?.("keydown", toggleByKey);
  hasCues = false;
  clearTimeout(timer);
  if (!toggle) return;
  timer = setTimeout(() => {
    hasCues = true;
  }, quietMs);
}

/** Does nothing while no room is connected. */
export const toggleMic = (): void => toggle?.();

/** The room reports its microphone; a change can be heard, whoever made it. */
export function setMicMuted(isMuted: boolean): void {
  if (hasCues && isMuted !== micMutedStore.get()) {
    uiSounds[isMuted ? "micOff" : "micOn"].play(cueVolume);
  }
  micMutedStore.set(isMuted);
}
