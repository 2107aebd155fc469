import { parseJson } from "@/lib/parse-json";
import { onOff, PersistedValue } from "@/lib/store/persisted-value";

/** What a user chooses for the microphone on this device; it outlives any one call. */

export type FilterQuality = "low" | "medium" | "high";

/** How much of the noise is taken out of the microphone. */
export const krispQualityStore = new PersistedValue<FilterQuality>("ulmera:call:krisp-quality", {
  parse: (text) => (text === "low" || text === "high" ? text : "medium"),
  format: String,
});
export const setKrispQuality = (quality: FilterQuality): void => krispQualityStore.set(quality);

/** Whether other people's voices are taken out, too. */
export const krispBvcStore = new PersistedValue("ulmera:call:krisp-bvc", onOff(false));
export const setKrispBvc = (isOn: boolean): void => krispBvcStore.set(isOn);

/** How loud the microphone is sent, in percent. Each tab keeps its own until it is closed. */
export const micGainStore = new PersistedValue<number>(
  "ulmera:call:mic-gain",
  {
    parse(text) {
      const gain = parseJson(text);
      return typeof gain === "number" ? gain : 100;
    },
    format: JSON.stringify,
  },
  { followsTabs: false },
);
export const setMicGain = (percent: number): void => micGainStore.set(percent);

/** Whether the noise filter is on. Another tab's choice counts from the next call on. */
export const noiseFilterStore = new PersistedValue<boolean>(
  "ulmera:call:noiseFilter",
  { parse: (text) => text === "1", format: (isOn) => (isOn ? "1" : "0") },
  { followsTabs: false },
);

export function readNoiseFilterEnabled(): boolean {
  noiseFilterStore.readAgain();
  return noiseFilterStore.get();
}

export const writeNoiseFilterEnabled = (isOn: boolean): void => noiseFilterStore.set(isOn);
