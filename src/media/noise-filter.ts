import { once } from "@/lib/once";
import type { AudioProcessor } from "./media-room";

/** Takes the noise out of a microphone. Does nothing until it is switched on. */
export interface NoiseFilter extends AudioProcessor {
  setEnabled(isEnabled: boolean): Promise<void>;
}

/** Whether the page can run a noise filter at all. */
export const NOISE_FILTER_RUNTIME =
  typeof window !== "undefined" &&
  typeof AudioWorkletNode !== "undefined" &&
  typeof WebAssembly !== "undefined";

/** What else of a filter can be chosen; the one that stands behind `loadNoiseFilter` has neither. */
export const noiseFilterChoices = { quality: false, backgroundVoices: false };

/** The filter's code, loaded when somebody filters for the first time. */
export const loadNoiseFilter = once(() => import("./rnnoise-filter"));
