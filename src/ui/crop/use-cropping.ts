import { useState } from "react";
import { centeredCropRect, framedRect, type Rect, rotatedSize, type Transform } from "./geometry";
import { type CropPreset, presetAspect } from "./presets";
import { useStage } from "./use-stage";

const untouched: Transform = { quarterTurns: 0, tilt: 0, flipH: false };

/**
 * How a picture lies and which part of it is framed, as far as the user has set it. Moved under its
 * frame the picture always covers the frame; with `keepsPlace` it covers all of its own place.
 */
export function useCropping(
  image: HTMLImageElement | null,
  presets: readonly CropPreset[],
  { keepsPlace = false } = {},
) {
  const [transform, setTransform] = useState(untouched);
  const [presetId, setPresetId] = useState(presets[0]?.id);
  /** What the corners were dragged to; null stands for the preset's own rectangle. */
  const [draggedCrop, setDraggedCrop] = useState<Rect | null>(null);

  const bounds = rotatedSize(
    image?.naturalWidth ?? 0,
    image?.naturalHeight ?? 0,
    transform.quarterTurns,
  );
  const preset = presets.find(({ id }) => id === presetId);
  const aspect = presetAspect(preset, bounds);
  const crop = draggedCrop ?? centeredCropRect(bounds.width, bounds.height, aspect);
  const stage = useStage(bounds, keepsPlace ? { x: 0, y: 0, ...bounds } : crop);

  return {
    transform,
    bounds,
    presets,
    presetId,
    aspect,
    crop,
    setCrop: setDraggedCrop,
    stage,
    /** The part of the working picture that shows inside the frame. */
    framed: () => framedRect({ ...stage.frame, crop }, stage.view),
    choosePreset: (id: string) => {
      setPresetId(id);
      setDraggedCrop(null);
    },
    turn: () => {
      setTransform({ ...transform, quarterTurns: (transform.quarterTurns + 1) % 4 });
      setDraggedCrop(null);
      stage.reset();
    },
    setTilt: (tilt: number) => setTransform({ ...transform, tilt }),
    mirror: () => setTransform({ ...transform, flipH: !transform.flipH }),
  };
}

export type Cropping = ReturnType<typeof useCropping>;
