import type { Point, Size } from "@/ui/crop/geometry";

const maxSide = 2048;
const maxUndo = 25;

export type Pen = {
  color: string;
  /** In pixels of the picture. */
  width: number;
  /** Takes away what was drawn; the picture itself stays. */
  isEraser: boolean;
};

type Stroke = Pen & { points: Point[] };

/**
 * Free-hand strokes on a layer over a picture. The last 25 can be taken back: they are kept as
 * points and drawn anew, because as many copies of the layer would exhaust a phone.
 */
export class Drawing {
  readonly canvas = document.createElement("canvas");
  /** What lies under the strokes that can be taken back; made when the first one grows too old. */
  #settled: HTMLCanvasElement | undefined;
  #strokes: Stroke[] = [];
  readonly #scale: number;

  /** `size` is that of the picture; the layer may be smaller. */
  constructor({ width, height }: Size) {
    this.#scale = Math.min(1, maxSide / Math.max(width, height));
    this.canvas.width = Math.max(1, Math.round(width * this.#scale));
    this.canvas.height = Math.max(1, Math.round(height * this.#scale));
  }

  /** Points count in parts of the layer's width and height, from its upper left corner. */
  begin(pen: Pen, at: Point): void {
    if (this.#strokes.length === maxUndo) this.#settle();
    const stroke = { ...pen, width: Math.max(1, pen.width * this.#scale), points: [] };
    this.#strokes.push(stroke);
    this.extend(at);
  }

  extend(to: Point): void {
    const stroke = this.#strokes.at(-1);
    if (!stroke) return;
    stroke.points.push({ x: to.x * this.canvas.width, y: to.y * this.canvas.height });
    drawStroke(this.canvas, stroke, stroke.points.length - 1);
  }

  undo(): void {
    if (!this.#strokes.pop()) return;
    const { width, height } = this.canvas;
    contextOf(this.canvas)?.clearRect(0, 0, width, height);
    if (this.#settled) contextOf(this.canvas)?.drawImage(this.#settled, 0, 0);
    for (const stroke of this.#strokes) drawStroke(this.canvas, stroke);
  }

  #settle(): void {
    const oldest = this.#strokes.shift();
    if (!oldest) return;
    if (!this.#settled) {
      this.#settled = document.createElement("canvas");
      this.#settled.width = this.canvas.width;
      this.#settled.height = this.canvas.height;
    }
    drawStroke(this.#settled, oldest);
  }
}

const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext("2d");

/** Segment by segment, as it was drawn: taking back another stroke must not change its edges. */
function drawStroke(canvas: HTMLCanvasElement, stroke: Stroke, from = 0): void {
  const context = contextOf(canvas);
  if (!context) return;
  context.globalCompositeOperation = stroke.isEraser ? "destination-out" : "source-over";
  context.strokeStyle = stroke.color;
  context.lineWidth = stroke.width;
  context.lineCap = "round";
  context.lineJoin = "round";
  for (let index = from; index < stroke.points.length; index++) {
    const end = stroke.points[index] as Point;
    const start = stroke.points[index - 1] ?? end;
    context.beginPath();
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
    context.stroke();
  }
  context.globalCompositeOperation = "source-over";
}
