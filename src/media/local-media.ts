import { ValueStore } from "@/lib/store/value-store";
import { isSending, type MediaParticipant } from "./media-room";

/** What the user sends into the call. Each keeps its last value when the room goes away. */
export const micEnabledStore = new ValueStore(false);
export const cameraEnabledStore = new ValueStore(false);
export const screenShareEnabledStore = new ValueStore(false);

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

export function mirrorLocalMediaState({ microphone, camera, screen }: Sent): void {
  micEnabledStore.set(microphone);
  cameraEnabledStore.set(camera);
  screenShareEnabledStore.set(screen);
}
