import { onOff, PersistedValue } from "@/lib/store/persisted-value";

/**
 * What a user chooses for calls on this device; it outlives any one of them. What they choose for the
 * microphone stands in `src/media`.
 */

/** The user's own tile stands in the strip below the others. */
export const hideSelfStore = new PersistedValue("ulmera:call:layout-hide-self", onOff(false));

/** While somebody shares a screen, everybody who doesn't stands in the strip. */
export const accentStreamsStore = new PersistedValue(
  "ulmera:call:layout-accent-streams",
  onOff(false),
);

/** Whether a shared screen is sent with its sound. */
export const streamAudioStore = new PersistedValue("ulmera:call:stream-audio", onOff(true));
