import { RotateCw, TrianglesCenterlineDashedVertical } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Chip } from "@/ui/controls/Chip";
import { CropOverlay } from "./CropOverlay";
import { CropToolButton } from "./CropToolButton";
import { EditorFrame } from "./EditorFrame";
import { centeredCropRect, framedRect, type Rect, rotatedSize, type Transform } from "./geometry";
import { CROP_PRESETS, type CropPreset, presetAspect } from "./presets";
import { exportCroppedImage } from "./render";
import { TiltRuler } from "./TiltRuler";
import { TransformedPicture } from "./TransformedPicture";
import { useDecodedImage } from "./use-decoded-image";
import { useStage } from "./use-stage";

type Props = {
  file: File;
  onCancel: () => void;
  onSave: (file: File) => void;
  presets?: readonly CropPreset[];
  /** A round frame without corners to drag, for avatars. */
  round?: boolean;
};

const untouched: Transform = { quarterTurns: 0, tilt: 0, flipH: false };

/** Lets the user frame, turn, tilt and mirror a picture before it is used. */
export function ImageCropEditor({
  file,
  onCancel,
  onSave,
  presets = CROP_PRESETS,
  round = false,
}: Props) {
  const translate = useTranslate();
  const image = useDecodedImage(file, onCancel);
  const [transform, setTransform] = useState(untouched);
  const [presetId, setPresetId] = useState(presets[0]?.id);
  /** What the corners were dragged to; null stands for the preset's own rectangle. */
  const [draggedCrop, setDraggedCrop] = useState<Rect | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const { quarterTurns, tilt, flipH } = transform;
  const bounds = rotatedSize(image?.naturalWidth ?? 0, image?.naturalHeight ?? 0, quarterTurns);
  const preset = presets.find(({ id }) => id === presetId);
  const aspect = presetAspect(preset, bounds);
  const crop = draggedCrop ?? centeredCropRect(bounds.width, bounds.height, aspect);
  const { stageRef, frame, view, reset, handlers } = useStage(bounds, crop);

  const turn = () => {
    setTransform({ ...transform, quarterTurns: (quarterTurns + 1) % 4 });
    setDraggedCrop(null);
    reset();
  };
  const choosePreset = (id: string) => {
    setPresetId(id);
    setDraggedCrop(null);
  };
  const save = async () => {
    if (!image || crop.width <= 0) return;
    setBusy(true);
    try {
      const cut = { ...transform, crop: framedRect(frame, view) };
      const result = await exportCroppedImage(image, cut, file.name, file.type);
      // Cancelled meanwhile: nobody wants the result any more.
      if (isOpen.current) onSave(result);
    } catch {
      // The editor stays open with everything that was set, for another try.
    } finally {
      setBusy(false);
    }
  };

  return (
    <EditorFrame
      title={translate("ulmera.middle.attachments.editor.crop")}
      isBusy={isBusy}
      onCancel={onCancel}
      onDone={() => void save()}
    >
      <div className="relative min-h-0 flex-1 overflow-hidden bg-overlay">
        <div
          ref={stageRef}
          role="application"
          aria-label={translate("ulmera.middle.attachments.editor.crop")}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: arrows, + and - move the picture
          tabIndex={0}
          // Room for the corners of the frame.
          className="absolute inset-3 grid cursor-move touch-none place-items-center shadow-none! after:pointer-events-none after:absolute after:-inset-3 focus-visible:after:inset-ring-3 focus-visible:after:inset-ring-ring"
          {...handlers}
        >
          {image && (
            <div
              className="absolute"
              style={{ width: bounds.width * frame.scale, height: bounds.height * frame.scale }}
            >
              <TransformedPicture image={image} transform={transform} frame={frame} view={view} />
              <CropOverlay
                crop={crop}
                onCropChange={setDraggedCrop}
                bounds={bounds}
                scale={frame.scale}
                aspect={aspect}
                round={round}
              />
            </div>
          )}
        </div>
      </div>
      <footer className="flex shrink-0 flex-col gap-2 p-3 pb-[calc(0.75rem+var(--safe-bottom))] sm:pb-3">
        <TiltRuler value={tilt} onChange={(next) => setTransform({ ...transform, tilt: next })} />
        <div className="flex items-center gap-2">
          <div className="flex min-w-0 flex-1 gap-1 overflow-x-auto">
            {presets.length > 1 &&
              presets.map(({ id, label, labelKey }) => (
                <Chip
                  key={id}
                  aria-pressed={id === presetId}
                  className={cn(
                    id === presetId &&
                      "bg-foreground text-background hover:bg-foreground hover:text-background",
                  )}
                  onClick={() => choosePreset(id)}
                >
                  {labelKey ? translate(labelKey) : label}
                </Chip>
              ))}
          </div>
          <CropToolButton
            icon={<RotateCw />}
            title={translate("ulmera.middle.attachments.editor.rotate90")}
            onClick={turn}
          />
          <CropToolButton
            icon={<TrianglesCenterlineDashedVertical />}
            title={translate("ulmera.middle.attachments.editor.flip")}
            active={flipH}
            onClick={() => setTransform({ ...transform, flipH: !flipH })}
          />
        </div>
      </footer>
    </EditorFrame>
  );
}
