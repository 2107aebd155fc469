import { ValueStore } from "@/lib/store/value-store";
import { isSending, type LocalMediaParticipant, type MediaParticipant } from "./media-room";

/** What the user sends into the call. Each keeps its last value when the room goes away. */
export const micEnabledStore = new ValueStore(false);
export const cameraEnabledStore = new ValueStore(false);
export const screenShareEnabledStore = new ValueStore(false);

/**
 * The microphone comes on by itself as soon as the room lets the user in. Until then nobody has muted
 * anything; whoever presses the button takes it back.
 */
export const micAwaitedStore = new ValueStore(false);

export type Sent = {
  readonly microphone: boolean;
  readonly camera: boolean;
  readonly screen: boolean;
};

export const sentBy = (participant: MediaParticipant): Sent => ({
  microphone: isSending(participant, "microphone"),
  camera: isSending(participant, "camera"),
  screen: isSending(participant, "screen_share"),
});

/** As somebody means it who sees the microphone on. Fails when the device or the room refuses. */
export async function toggleMicrophone(local: LocalMediaParticipant): Promise<void> {
  const isOn = micAwaitedStore.get() || isSending(local, "microphone");
  micAwaitedStore.set(false);
  await local.setMicrophoneEnabled(!isOn);
}

export function mirrorLocalMediaState({ microphone, camera, screen }: Sent): void {
  micEnabledStore.set(microphone);
  cameraEnabledStore.set(camera);
  screenShareEnabledStore.set(screen);
}
