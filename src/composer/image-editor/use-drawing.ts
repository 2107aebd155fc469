import { useState } from "react";
import type { Cropping } from "@/ui/crop/use-cropping";
import { Drawing } from "./drawing";

type Base = { image: HTMLImageElement; quarterTurns: number; flipH: boolean };

/** The drawing on a picture. Turning or mirroring the picture begins a new one; tilting keeps it. */
export function useDrawing(image: HTMLImageElement | null, { transform, bounds }: Cropping) {
  const { quarterTurns, flipH } = transform;
  const [kept, setKept] = useState<(Base & { drawing: Drawing }) | null>(null);
  if (!image) return null;
  const isSame =
    kept?.image === image && kept.quarterTurns === quarterTurns && kept.flipH === flipH;
  if (isSame) return kept.drawing;
  const drawing = new Drawing(bounds);
  setKept({ image, quarterTurns, flipH, drawing });
  return drawing;
}
