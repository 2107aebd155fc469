/*
 * Draws a landscape as SVG text and has sharp turn it into JPEG bytes. `draw` makes a sheet from a
 * scene: the size, the colours and one random source built from the seed. The function for the
 * scene's view then returns SVG pieces, which are laid over a sky gradient. Pieces that come later
 * cover earlier ones, so views list what is far away first. The views take their numbers from one
 * shared sequence, so adding or moving a `random()` call changes the shapes that follow it.
 */
import { randomFrom } from "./random";

/** Small landscapes, drawn from a few colours and a number that makes each of them another one. */
export type Scene = {
  view: "hills" | "lamps" | "sea" | "leaves" | "roofs";
  /** From the sky down to what is nearest. */
  colors: readonly [string, string, string, string];
  /** Chooses the shapes. */
  seed: number;
  /**
   * In pixels; `draw` falls back to 1080 by 720.
   */
  width?: number;
  height?: number;
};

type Sheet = { width: number; height: number; random: () => number; colors: Scene["colors"] };

/** A line of hills from edge to edge, with everything below it filled. */
function ridge({ width, height, random }: Sheet, top: number, swing: number, fill: string): string {
  // Three waves of falling size: with a swing of 0.07 and a height of 720 they reach 50.4, about
  // 16.6 and about 8.7 pixels.
  const waves = [1.3, 2.9, 6.1].map((rate, index) => ({
    rate: rate * (0.8 + random() * 0.4),
    shift: random() * 7,
    size: (swing * height) / (index + 1) ** 1.6,
  }));
  // 61 points make 60 equal steps, so the first lies on the left edge and the last on the right.
  const points = Array.from({ length: 61 }, (_, index) => {
    const x = index / 60;
    const rise = waves.reduce(
      (sum, { rate, shift, size }) => sum + Math.sin(x * rate * 3 + shift) * size,
      0,
    );
    // The rise is subtracted because y grows downwards in SVG.
    return `${(x * width).toFixed(1)},${(top * height - rise).toFixed(1)}`;
  });
  return `<path d="M0,${height} L${points.join(" L")} L${width},${height} Z" fill="${fill}"/>`;
}

const glow = (x: number, y: number, radius: number, color: string, opacity = 1) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${color}" opacity="${opacity}"/>`;

const views: Record<Scene["view"], (sheet: Sheet) => string> = {
  hills(sheet) {
    const { width, height, random, colors } = sheet;
    const sun = glow(width * (0.25 + random() * 0.5), height * 0.34, height * 0.1, "#fff6dc", 0.9);
    const shades = [0.35, 0.6, 0.8, 1];
    // The tops lie at 0.5, 0.64, 0.78 and 0.92 of the height. The farthest ridge is faint and lets
    // the sky through; the nearest is opaque.
    const ridges = shades.map((shade, index) => {
      const fill = index < 2 ? colors[2] : colors[3];
      return `<g opacity="${shade}">${ridge(sheet, 0.5 + index * 0.14, 0.07, fill)}</g>`;
    });
    return sun + ridges.join("");
  },

  lamps(sheet) {
    const { width, height, colors } = sheet;
    const lamps = Array.from({ length: 6 }, (_, index) => {
      // Runs from 1 for the first lamp to 2/7 for the sixth and scales post, light and halo
      // together. At a height of 720 the first post goes from 316.8 down to 619.2, the last from
      // about 471 to 557.
      const near = 1 - index / 7;
      const x = width * (0.1 + index * 0.155);
      const foot = height * (0.74 + near * 0.12);
      const head = foot - height * 0.42 * near;
      const size = height * 0.016 * near;
      return [
        glow(x, head, size * 13, "url(#light)"),
        `<path d="M${x},${head} V${foot}" stroke="#0b0d14" stroke-width="${size * 0.7}"/>`,
        glow(x, head, size * 1.5, "#fff3d0"),
      ].join("");
    });
    // The halos refer to this gradient by its id, so it has to be in the same SVG. It is measured
    // by the circle it fills and therefore fits halos of every size.
    const light = `<radialGradient id="light"><stop stop-color="${colors[2]}" stop-opacity=".8"/>
      <stop offset=".3" stop-color="${colors[2]}" stop-opacity=".25"/>
      <stop offset="1" stop-color="${colors[2]}" stop-opacity="0"/></radialGradient>`;
    return light + ridge(sheet, 0.66, 0.03, colors[3]) + lamps.join("");
  },

  sea(sheet) {
    const { width, height, random, colors } = sheet;
    const x = width * (0.3 + random() * 0.4);
    // Begins at 0.56 of the height and covers the lower part of the disc, which spans 0.37 to
    // 0.63. What reaches beyond the bottom edge is cut off.
    const water = `<rect y="${height * 0.56}" width="${width}" height="${height}" fill="${colors[3]}"/>`;
    const path = Array.from({ length: 16 }, (_, index) => {
      const y = height * (0.58 + index * 0.026);
      // The strips tend to widen towards the viewer, from 0.04 to 0.22 of the width before chance
      // scales them.
      const length = width * (0.04 + index * 0.012) * (0.5 + random());
      const left = x - length / 2 + (random() - 0.5) * width * 0.05;
      return `<rect x="${left}" y="${y}" width="${length}" height="${height * 0.008}" rx="${height * 0.004}" fill="${colors[2]}" opacity="${0.75 - index * 0.03}"/>`;
    });
    return glow(x, height * 0.5, height * 0.13, colors[2]) + water + path.join("");
  },

  leaves({ width, height, random, colors }) {
    const size = Math.hypot(width, height) * 0.34;
    return Array.from({ length: 15 }, (_, index) => {
      // A leaf is drawn along the x axis, so -90 degrees points it straight up. The middle one,
      // index 7, starts from there, and the others fan out by 17 degrees each.
      const turn = -90 + (index - 7) * 17 + random() * 9;
      const length = size * (1.2 - Math.abs(index - 7) * 0.05);
      const wide = length * 0.17;
      const fill = colors[index % 2 ? 2 : 3];
      const shape = `M0,0 C${length * 0.35},${-wide} ${length * 0.75},${-wide} ${length},0 C${length * 0.75},${wide} ${length * 0.35},${wide} 0,0`;
      return `<g transform="translate(${width / 2},${height * 0.86}) rotate(${turn})"><path d="${shape}" fill="${fill}"/><path d="M0,0 H${length * 0.9}" stroke="${colors[0]}" stroke-width="${length * 0.008}" opacity=".5"/></g>`;
    }).join("");
  },

  roofs({ width, height, random, colors }) {
    return [0.42, 0.58, 0.74]
      .map((top, row) => {
        const houses: string[] = [];
        // There is no step here, because the body moves x on by the width of the house it has just
        // drawn. Rows further down start further left.
        for (let x = -width * 0.05 * row; x < width; ) {
          const wide = width * (0.09 + random() * 0.08);
          const y = height * (top + random() * 0.1);
          const peak = y - wide * (0.25 + random() * 0.3);
          const shape = `M${x},${height} V${y} L${x + wide / 2},${peak} L${x + wide},${y} V${height} Z`;
          houses.push(
            `<path d="${shape}" fill="${colors[1]}"/>`, // Hides the windows behind it.
            `<path d="${shape}" fill="${colors[row < 2 ? 2 : 3]}" opacity="${0.55 + row * 0.22}"/>`,
          );
          // Four places in two columns and two rows; a draw below 0.45 leaves the place dark.
          for (let window = 0; window < 4; window++) {
            if (random() < 0.45) continue;
            const side = wide * 0.13;
            const left = x + wide * (window % 2 ? 0.6 : 0.27);
            const upper = y + wide * (0.2 + Math.floor(window / 2) * 0.35);
            houses.push(
              `<rect x="${left}" y="${upper}" width="${side}" height="${side * 1.3}" fill="#ffe2a3" opacity=".9"/>`,
            );
          }
          x += wide;
        }
        return houses.join("");
      })
      .join("");
  },
};

/** The picture as a JPEG. */
export async function draw({
  view,
  colors,
  seed,
  width = 1080,
  height = 720,
}: Scene): Promise<Uint8Array> {
  // Loaded on the first drawing, so importing this module doesn't load sharp.
  const { default: sharp } = await import("sharp");
  const sheet = { width, height, colors, random: randomFrom(seed) };
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <linearGradient id="sky" x2="0" y2="1">
      <stop stop-color="${colors[0]}"/><stop offset=".75" stop-color="${colors[1]}"/>
    </linearGradient>
    <rect width="${width}" height="${height}" fill="url(#sky)"/>${views[view](sheet)}</svg>`;
  return sharp(Buffer.from(svg)).jpeg({ quality: 84 }).toBuffer();
}
