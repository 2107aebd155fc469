import { onOff, PersistedValue } from "@/lib/store/persisted-value";
import { type Readable, ValueStore } from "@/lib/store/value-store";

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

const noiseFilter = new ValueStore(readNoiseFilterEnabled());

/** Whether the noise filter is on. Another tab's choice counts from the next call on. */
export const noiseFilterStore: Readable<boolean> = noiseFilter;

export const readNoiseFilter = (): void => noiseFilter.set(readNoiseFilterEnabled());

export function setNoiseFilter(isOn: boolean): void {
  noiseFilter.set(isOn);
  writeNoiseFilterEnabled(isOn);
}
