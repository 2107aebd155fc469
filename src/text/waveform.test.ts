/*
 * Checks the packing of levels into 5 bits, their fitting to another count and the bars drawn from
 * them, with small inputs that can be worked out by hand.
 */
import { expect, test } from "vitest";
import {
  packWaveform5Bit,
  resampleLevels,
  smoothWaveform,
  unpackWaveform5Bit,
  VOICE_WAVEFORM_SAMPLES,
  voiceBars,
} from "./waveform";

test("levels are rounded, clamped and packed from the lowest bit", () => {
  // The third level starts at bit 10, so 31 is shifted by 2 within the second byte: 124.
  expect([...packWaveform5Bit([31, 0, 31])]).toEqual([31, 124]);
  expect(unpackWaveform5Bit(packWaveform5Bit([40, 2.5, -1]))).toEqual([31, 3, 0]);
});

test("a recording reads back with one level of padding", () => {
  // 63 levels take 315 of the 320 bits in 40 bytes, and the 5 left read as a zero.
  const levels = Array.from({ length: VOICE_WAVEFORM_SAMPLES }, (_, index) => (index * 7) % 32);
  const bytes = packWaveform5Bit(levels);
  expect(bytes).toHaveLength(40);
  expect(unpackWaveform5Bit(bytes)).toEqual([...levels, 0]);
});

test.each([
  [[], [0, 0, 0]],
  [
    [1, 2, 3],
    [1, 2, 3],
  ],
  [
    [4, 8],
    [4, 4, 8],
  ],
  [
    [1, 3, 5, 7, 9, 11],
    [2, 6, 10],
  ],
])("%j fits into three levels as %j", (levels, expected) => {
  expect(resampleLevels(levels, 3)).toEqual(expected);
});

test("bars are drawn from neighbours, or flat without a waveform", () => {
  // The first level stands in for its missing neighbour: (3 + 3 + 6) / 3 = 4.
  expect(smoothWaveform([3, 6, 9], 3)).toEqual({ data: [4, 6, 8], peak: 8 });
  expect(voiceBars(new Uint8Array([7]))).toEqual({ data: new Array(48).fill(7), peak: 7 });
  expect(voiceBars(new Uint8Array())).toEqual({ data: new Array(30).fill(6), peak: 12 });
});
