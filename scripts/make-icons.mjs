// Makes the pictures by which systems know the installed app: node scripts/make-icons.mjs
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { root } from "./setup.mjs";

const mark = join(root, "public/icon.svg");

/** The mark on black; `share` is how much of the smaller side it takes. */
async function draw(name, width, height, share, background = "#000000") {
  const size = Math.round(Math.min(width, height) * share);
  const picture = await sharp(mark, { density: 72 * Math.ceil(size / 80) })
    .resize(size)
    .png()
    .toBuffer();
  const drawn = await sharp({ create: { width, height, channels: 4, background } })
    .composite([{ input: picture }])
    .png({ palette: width !== height, compressionLevel: 9 })
    .toBuffer();
  writeFileSync(join(root, "public", name), drawn);
}

const clear = "#00000000";
await draw("pwa-64x64.png", 64, 64, 1, clear);
await draw("pwa-192x192.png", 192, 192, 1, clear);
await draw("pwa-512x512.png", 512, 512, 1, clear);
// For whoever asks for it without having read the page: a picture of the new kind in an old frame.
const small = readFileSync(join(root, "public/pwa-64x64.png"));
const frame = Buffer.from([0, 0, 1, 0, 1, 0, 64, 64, 0, 0, 1, 0, 32, 0, 0, 0, 0, 0, 22, 0, 0, 0]);
frame.writeUInt32LE(small.length, 14);
writeFileSync(join(root, "public/favicon.ico"), Buffer.concat([frame, small]));
// Systems cut these into shapes of their own.
await draw("maskable-icon-512x512.png", 512, 512, 0.72);
await draw("apple-touch-icon-180x180.png", 180, 180, 0.82);

// The desktop app's, in its window, tray and taskbar.
mkdirSync(join(root, "public/assets/icons"), { recursive: true });
await draw("assets/icons/logo.png", 512, 512, 1, clear);
await draw("assets/icons/tray.png", 18, 18, 1, clear);
await draw("assets/icons/tray@2x.png", 36, 36, 1, clear);

/** Screens of phones and tablets that show a picture while an installed app starts: CSS pixels, density. */
const screens = [
  [375, 667, 2],
  [375, 812, 3],
  [390, 844, 3],
  [393, 852, 3],
  [402, 874, 3],
  [414, 736, 3],
  [414, 896, 2],
  [414, 896, 3],
  [420, 912, 3],
  [428, 926, 3],
  [430, 932, 3],
  [440, 956, 3],
  [744, 1133, 2],
  [768, 1024, 2],
  [810, 1080, 2],
  [820, 1180, 2],
  [834, 1112, 2],
  [834, 1194, 2],
  [834, 1210, 2],
  [1024, 1366, 2],
  [1032, 1376, 2],
];
mkdirSync(join(root, "public/start"), { recursive: true });
for (const [width, height, density] of screens) {
  const name = `start/${width}x${height}@${density}`;
  await draw(`${name}-portrait.png`, width * density, height * density, 0.25);
  await draw(`${name}-landscape.png`, height * density, width * density, 0.25);
}
