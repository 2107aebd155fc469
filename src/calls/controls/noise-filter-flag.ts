import { readNoiseFilterEnabled, writeNoiseFilterEnabled } from "@/derived/calls/preferences";
import { type Readable, ValueStore } from "@/lib/store/value-store";

const flag = new ValueStore(readNoiseFilterEnabled());

/** Whether the noise filter is on. Another tab's choice counts from the next call on. */
export const noiseFilterStore: Readable<boolean> = flag;

export const readNoiseFilter = (): void => flag.set(readNoiseFilterEnabled());

export function setNoiseFilter(isOn: boolean): void {
  flag.set(isOn);
  writeNoiseFilterEnabled(isOn);
}
