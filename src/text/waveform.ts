import { clamp } from "@/lib/clamp";

/**
 * The loudness of a voice message: levels from 0 to 31, packed in 5 bits each. Level i begins at
 * bit 5i, counted from the lowest bit of the first byte.
 */

/** How many levels a recorded message has. */
export const VOICE_WAVEFORM_SAMPLES = 63;

const BITS = 5;
const MAX_LEVEL = 31;

/** Bars to draw, and the height that fills the canvas. */
export type WaveformBars = { data: readonly number[]; peak: number };

const VOICE_BUBBLE_BARS = 48;
const VOICE_BARS_DEFAULT: WaveformBars = { data: new Array(30).fill(6), peak: 12 };

export function packWaveform5Bit(levels: readonly number[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(Math.ceil((levels.length * BITS) / 8));
  levels.forEach((level, index) => {
    const byte = Math.floor((index * BITS) / 8);
    const value = clamp(Math.round(level), 0, MAX_LEVEL) << ((index * BITS) % 8);
    bytes[byte] = (bytes[byte] ?? 0) | value;
    // Beyond the last byte there is nothing left of the value, and the write is ignored.
    bytes[byte + 1] = value >> 8;
  });
  return bytes;
}

/** May end with one level too many, read from the unused bits of the last byte. */
export function unpackWaveform5Bit(bytes: Uint8Array): number[] {
  return Array.from({ length: Math.floor((bytes.length * 8) / BITS) }, (_, index) => {
    const byte = Math.floor((index * BITS) / 8);
    const pair = (bytes[byte] ?? 0) | ((bytes[byte + 1] ?? 0) << 8);
    return (pair >> ((index * BITS) % 8)) & MAX_LEVEL;
  });
}

/** Brings a recording of any length to `count` levels: averages, or repeats when it has fewer. */
export function resampleLevels(levels: readonly number[], count: number): number[] {
  if (levels.length === count) return [...levels];
  const step = levels.length / count;
  return Array.from({ length: count }, (_, index) => {
    const from = Math.floor(index * step);
    const part = levels.slice(from, Math.max(from + 1, Math.floor((index + 1) * step)));
    return part.reduce((sum, level) => sum + level, 0) / Math.max(1, part.length);
  });
}

/** `count` bars, each the mean of a level and its two neighbours. */
export function smoothWaveform(levels: readonly number[], count: number): WaveformBars {
  const first = levels[0] ?? 0;
  const last = levels.at(-1) ?? 0;
  const data = Array.from({ length: count }, (_, index) => {
    const center = Math.floor((index * levels.length) / count);
    const [before, at, after] = [levels[center - 1], levels[center], levels[center + 1]];
    return ((before ?? first) + (at ?? first) + (after ?? last)) / 3;
  });
  return { data, peak: Math.max(0, ...data) };
}

/** The bars of a voice message; flat ones when its waveform is missing. */
export function voiceBars(waveform: Uint8Array | undefined): WaveformBars {
  const levels = unpackWaveform5Bit(waveform ?? new Uint8Array());
  return levels.length > 0 ? smoothWaveform(levels, VOICE_BUBBLE_BARS) : VOICE_BARS_DEFAULT;
}
