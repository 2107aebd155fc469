/** Sounds made of nothing but numbers, as WAV files. */
export type Sound = { bytes: Uint8Array; durationSeconds: number; waveform: Uint8Array };

const FULL_CIRCLE = 2 * Math.PI;
const SAMPLES_OF_WAVEFORM = 63;

function wav(seconds: number, rate: number, at: (time: number) => number): Sound {
  const samples = Float64Array.from({ length: seconds * rate }, (_, index) => at(index / rate));
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  const bytes = Buffer.alloc(44 + samples.length * 2);
  bytes.write("RIFF", 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write("WAVEfmt ", 8);
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20); // plain samples
  bytes.writeUInt16LE(1, 22); // one channel
  bytes.writeUInt32LE(rate, 24);
  bytes.writeUInt32LE(rate * 2, 28);
  bytes.writeUInt16LE(2, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write("data", 36);
  bytes.writeUInt32LE(samples.length * 2, 40);
  samples.forEach((sample, index) => {
    bytes.writeInt16LE(Math.round((sample / loudest) * 26_000), 44 + index * 2);
  });
  return { bytes, durationSeconds: seconds, waveform: waveformOf(samples, loudest) };
}

/** The loudness over time: values of 5 bits, packed from the lowest bit of the first byte. */
function waveformOf(samples: Float64Array, loudest: number): Uint8Array {
  const packed = new Uint8Array(Math.ceil((SAMPLES_OF_WAVEFORM * 5) / 8));
  const length = Math.floor(samples.length / SAMPLES_OF_WAVEFORM);
  for (let index = 0; index < SAMPLES_OF_WAVEFORM; index++) {
    const part = samples.subarray(index * length, (index + 1) * length);
    const peak = part.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0) / loudest;
    const bits = Math.round(peak * 31) << ((index * 5) % 8);
    const byte = Math.floor((index * 5) / 8);
    packed[byte] = (packed[byte] ?? 0) | (bits & 0xff);
    if (bits > 0xff) packed[byte + 1] = bits >> 8;
  }
  return packed;
}

/** Somebody murmurs: syllables of different length and height, with a breath now and then. */
export const voice = (seconds: number): Sound =>
  wav(seconds, 8000, (time) => {
    const syllable = Math.max(0, Math.sin(time * 11 + 2 * Math.sin(time * 2.3))) ** 0.7;
    const breath = Math.sin(time * 1.9) > -0.75 ? 1 : 0;
    const pitch = FULL_CIRCLE * (165 * time + 4 * Math.sin(time * 3.1));
    const vowel = 0.5 + 0.5 * Math.sin(time * 7.3);
    const tone =
      Math.sin(pitch) +
      0.6 * Math.sin(2 * pitch) +
      0.7 * vowel * Math.sin(4 * pitch) +
      0.5 * (1 - vowel) * Math.sin(7 * pitch);
    return tone * syllable * breath * (0.6 + 0.4 * Math.sin(time * 0.9));
  });

/** Semitones above the A of each string that is plucked, one every third of a second. */
const melody = [0, 7, 12, 16, 19, 16, 12, 7, -4, 3, 8, 12, 15, 12, 8, 3];
const melodyEnd = [-7, 0, 5, 9, 12, 9, 5, 0, -5, 2, 7, 11, 14, 11, 7, 2];

/** A calm tune on plucked strings. */
export function music(seconds: number): Sound {
  const notes = [...melody, ...melodyEnd];
  const beat = 1 / 3;
  return wav(seconds, 16_000, (time) => {
    let sum = 0;
    for (let back = 0; back < 6; back++) {
      const index = Math.floor(time / beat) - back;
      const note = notes[index % notes.length];
      if (index < 0 || note === undefined) continue;
      const age = time - index * beat;
      const pitch = FULL_CIRCLE * 220 * 2 ** (note / 12) * age;
      sum += (Math.sin(pitch) + 0.35 * Math.sin(2 * pitch)) * Math.exp(-2.6 * age);
    }
    return sum * Math.min(1, time * 20, (seconds - time) * 0.7);
  });
}

/** The same height all the time. */
export const tone = (hertz: number, seconds: number): Sound =>
  wav(seconds, 16_000, (time) => Math.sin(FULL_CIRCLE * hertz * time));
