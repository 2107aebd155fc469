import { ValueStore } from "@/lib/store/value-store";
import { isSending, type LocalMediaParticipant } from "./media-room";

/** What the user sends into the call. Each keeps its last value when the room goes away. */
export const micEnabledStore = new ValueStore(false);
export const cameraEnabledStore = new ValueStore(false);
export const screenShareEnabledStore = new ValueStore(false);

/** Called by the room whenever one of the user's tracks came, went, or was muted. */
export function mirrorLocalMediaState(local: LocalMediaParticipant): void {
  micEnabledStore.set(isSending(local, "microphone"));
  cameraEnabledStore.set(isSending(local, "camera"));
  screenShareEnabledStore.set(isSending(local, "screen_share"));
}
