// Makes the sounds of the interface: node scripts/make-sounds.mjs
// Needs the encoder `lame` (apt-get install lame).
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { root } from "./setup.mjs";

const rate = 44_100;
const [G4, C5, D5, E5, G5, A5, B5, C6, E6, G6] = [
  392, 523.25, 587.33, 659.26, 783.99, 880, 987.77, 1046.5, 1318.5, 1568,
];

/** Notes as [pitch, start, length] in Hz and seconds. What begins goes up, what ends goes down. */
const sounds = {
  message_sent: [
    [G5, 0, 0.12],
    [C6, 0.05, 0.16],
  ],
  message_received: [
    [E5, 0, 0.3],
    [B5, 0.09, 0.45],
  ],
  join_room: [
    [C5, 0, 0.3],
    [E5, 0.09, 0.3],
    [G5, 0.18, 0.5],
  ],
  leave_room: [
    [G5, 0, 0.3],
    [E5, 0.09, 0.3],
    [C5, 0.18, 0.5],
  ],
  mic_on: [
    [D5, 0, 0.1],
    [A5, 0.06, 0.16],
  ],
  mic_off: [
    [A5, 0, 0.1],
    [D5, 0.06, 0.16],
  ],
  someone_starts_game: [
    [G4, 0, 0.18],
    [C5, 0.08, 0.18],
    [E5, 0.16, 0.18],
    [C6, 0.24, 0.22],
    [E6, 0.34, 0.2],
    [G6, 0.42, 0.5],
  ],
  // Rings again and again: a note without a pitch is the pause.
  in_out_coming_call: [
    ...[0, 0.9].flatMap((start) => [
      [E5, start, 0.4],
      [G5, start + 0.15, 0.4],
      [C6, start + 0.3, 0.4],
      [G5, start + 0.45, 0.7],
    ]),
    [0, 0, 3.4],
  ],
};

/** A struck bar: a soft start, an overtone that dies first, and silence at the end. */
function note(pitch, length, time) {
  if (time < 0 || time > length) return 0;
  const turn = 2 * Math.PI * pitch * time;
  const tone = Math.sin(turn) + 0.25 * Math.sin(3 * turn) * Math.exp((-18 * time) / length);
  return tone * Math.min(1, time / 0.006) * Math.exp((-5 * time) / length) * (1 - time / length);
}

/** 16-bit samples of one channel, as loud as they go without being cut. */
function mix(notes) {
  const seconds = Math.max(...notes.map(([, start, length]) => start + length));
  const samples = Float64Array.from({ length: seconds * rate }, (_, index) =>
    notes.reduce(
      (sum, [pitch, start, length]) => sum + note(pitch, length, index / rate - start),
      0,
    ),
  );
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  return Int16Array.from(samples, (sample) => (sample / peak) * 0.9 * 32_767);
}

for (const [name, notes] of Object.entries(sounds)) {
  const path = join(root, "src/shell/sounds", `${name}.mp3`);
  const format = ["-r", "-s", String(rate / 1000), "-m", "m", "-b", "64", "-t", "--quiet"];
  execFileSync("lame", [...format, "-", path], { input: Buffer.from(mix(notes).buffer) });
  console.log(path);
}
