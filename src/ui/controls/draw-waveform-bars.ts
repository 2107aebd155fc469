/** From one bar to the next, in pixels. */
export const waveformPitch = 4;
const barWidth = 2;
const canvasHeight = 23;
/** Sharp on every screen. */
const density = 2;

type Look = {
  /** The level that is as high as the canvas. */
  peak: number;
  fillStyle: string;
  /** Of what was played already. */
  progressFillStyle: string;
};

/** Draws levels as a row of round-ended bars and gives the canvas the size that they need. */
export function drawWaveformBars(
  canvas: HTMLCanvasElement,
  samples: readonly number[],
  progress: number,
  { peak, fillStyle, progressFillStyle }: Look,
): void {
  const width = samples.length * waveformPitch;
  canvas.style.width = `${width}px`;
  canvas.style.height = `${canvasHeight}px`;
  canvas.width = width * density;
  canvas.height = canvasHeight * density;
  const context = canvas.getContext("2d");
  if (!context) return;
  context.scale(density, density);
  for (const [index, sample] of samples.entries()) {
    const isPlayed = index / samples.length < progress;
    const height = Math.max(barWidth, (canvasHeight * sample) / Math.max(1, peak));
    context.globalAlpha = isPlayed ? 1 : 0.5;
    context.fillStyle = isPlayed ? progressFillStyle : fillStyle;
    context.beginPath();
    context.roundRect(
      index * waveformPitch,
      (canvasHeight - height) / 2,
      barWidth,
      height,
      barWidth / 2,
    );
    context.fill();
  }
}
