import { PersistedValue, type TextCodec } from "@/lib/store/persisted-value";

/** What a user chooses for calls on this device; it outlives any one of them. */

const flag = (isOnAtFirst: boolean): TextCodec<boolean> => ({
  parse: (text) => (isOnAtFirst ? text !== "false" : text === "true"),
  format: String,
});

export type FilterQuality = "low" | "medium" | "high";

/** How much of the noise is taken out of the microphone. */
export const krispQualityStore = new PersistedValue<FilterQuality>("ulmera:call:krisp-quality", {
  parse: (text) => (text === "low" || text === "high" ? text : "medium"),
  format: String,
});
export const setKrispQuality = (quality: FilterQuality): void => krispQualityStore.set(quality);

/** Whether other people's voices are taken out, too. */
export const krispBvcStore = new PersistedValue("ulmera:call:krisp-bvc", flag(false));
export const setKrispBvc = (isOn: boolean): void => krispBvcStore.set(isOn);

/** The user's own tile stands in the strip below the others. */
export const hideSelfStore = new PersistedValue("ulmera:call:layout-hide-self", flag(false));

/** While somebody shares a screen, everybody who doesn't stands in the strip. */
export const accentStreamsStore = new PersistedValue(
  "ulmera:call:layout-accent-streams",
  flag(false),
);

/** Whether a shared screen is sent with its sound. */
export const streamAudioStore = new PersistedValue("ulmera:call:stream-audio", flag(true));

/** How loud the microphone is sent, in percent. Each tab keeps its own until it is closed. */
export const micGainStore = new PersistedValue<number>(
  "ulmera:call:mic-gain",
  { parse: gainFrom, format: JSON.stringify },
  { followsTabs: false },
);
export const setMicGain = (percent: number): void => micGainStore.set(percent);

function gainFrom(text: string | null): number {
  try {
    const gain: unknown = JSON.parse(text ?? "");
    return typeof gain === "number" ? gain : 100;
  } catch {
    return 100;
  }
}

const noiseFilterKey = "ulmera:call:noiseFilter";

export function readNoiseFilterEnabled(): boolean {
  try {
    return localStorage.getItem(noiseFilterKey) === "1";
  } catch {
    return false;
  }
}

export function writeNoiseFilterEnabled(isOn: boolean): void {
  try {
    localStorage.setItem(noiseFilterKey, isOn ? "1" : "0");
  } catch {
    // Storage is full or switched off: the choice holds until the page is closed.
  }
}
