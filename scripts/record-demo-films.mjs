// Records the two short films of the demo data: node scripts/record-demo-films.mjs
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { bringChromium } from "./chromium.mjs";
import { root } from "./setup.mjs";

const films = [
  { name: "evening-walk", width: 640, height: 360, seconds: 6, isRound: false },
  { name: "round-hello", width: 360, height: 360, seconds: 4, isRound: true },
];

/** Runs in the page: draws a walk past street lamps, with a quiet chord, and records it. */
async function record({ width, height, seconds, isRound }) {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  const pen = canvas.getContext("2d");
  const fill = (color, draw) => {
    pen.fillStyle = color;
    pen.beginPath();
    draw();
    pen.fill();
  };
  const paint = (time) => {
    const sky = pen.createLinearGradient(0, 0, 0, height);
    sky.addColorStop(0, isRound ? "#27335c" : "#141a33");
    sky.addColorStop(1, isRound ? "#f0936b" : "#c98a4b");
    pen.fillStyle = sky;
    pen.fillRect(0, 0, width, height);
    if (isRound) {
      fill("#ffd9a0", () => pen.arc(width / 2, height * (0.75 - time * 0.06), 56, 0, 7));
      for (let row = 0; row < 3; row++) {
        fill(["#4d4a78", "#363a66", "#1f2a4d"][row], () => {
          pen.moveTo(0, height);
          for (let x = 0; x <= width; x += 12) {
            const wave = Math.sin(x / 45 + row * 2 + time * (0.6 + row * 0.5));
            pen.lineTo(x, height * (0.62 + row * 0.13) + wave * 9);
          }
          pen.lineTo(width, height);
        });
      }
      return;
    }
    fill("#0d1020", () => pen.rect(0, height * 0.74, width, height));
    for (let lamp = 0; lamp < 9; lamp++) {
      const near = 0.55 + (lamp % 3) * 0.2;
      const way = width + 240;
      const x = ((((lamp * 137 - time * 90 * near) % way) + way) % way) - 120;
      const head = height * (0.62 - near * 0.42);
      fill("#0b0d14", () => pen.rect(x - 2, head, 4 * near, height * 0.8 - head));
      const isLit = time > lamp * 0.35;
      if (isLit) {
        const light = pen.createRadialGradient(x, head, 0, x, head, 90 * near);
        light.addColorStop(0, "rgba(255,196,107,.75)");
        light.addColorStop(1, "rgba(255,196,107,0)");
        fill(light, () => pen.arc(x, head, 90 * near, 0, 7));
      }
      fill(isLit ? "#fff3d0" : "#4a4152", () => pen.arc(x, head, 7 * near, 0, 7));
    }
  };

  const sound = new AudioContext();
  const out = sound.createMediaStreamDestination();
  for (const [index, pitch] of [220, 277, 330].entries()) {
    const tone = new OscillatorNode(sound, { frequency: pitch });
    const volume = new GainNode(sound, { gain: 0 });
    volume.gain.linearRampToValueAtTime(0.06, 1 + index * 0.5);
    volume.gain.linearRampToValueAtTime(0, seconds);
    tone.connect(volume).connect(out);
    tone.start();
  }
  const stream = canvas.captureStream(24);
  for (const track of out.stream.getAudioTracks()) stream.addTrack(track);
  const recorder = new MediaRecorder(stream, {
    mimeType: "video/webm;codecs=vp8,opus",
    videoBitsPerSecond: 160_000,
    audioBitsPerSecond: 16_000,
  });
  const parts = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const stopped = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  const start = performance.now();
  recorder.start();
  await new Promise((resolve) => {
    const frame = () => {
      const time = (performance.now() - start) / 1000;
      paint(time);
      if (time < seconds) requestAnimationFrame(frame);
      else resolve();
    };
    frame();
  });
  recorder.stop();
  await stopped;
  return [...new Uint8Array(await new Blob(parts).arrayBuffer())];
}

const browser = await chromium.launch({ executablePath: bringChromium() });
const page = await browser.newPage();
for (const film of films) {
  const recorded = Buffer.from(await page.evaluate(record, film));
  const path = join(root, "service/seed/films", `${film.name}.webm`);
  writeFileSync(path, recorded);
  console.log(`${path}: ${recorded.length} bytes`);
}
await browser.close();
