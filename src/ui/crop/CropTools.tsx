/*
 * Shows the tools below the picture and passes what is chosen straight to `cropping`. Nothing is
 * stored here: the tilt, the pressed preset and the mirror button's state are read from the same
 * object that the handlers change. Any new tool therefore has to work through `cropping`, or the
 * picture and the frame won't follow.
 */
import { RotateCw, TrianglesCenterlineDashedVertical } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Chip } from "@/ui/controls/Chip";
import { CropToolButton } from "./CropToolButton";
import { TiltRuler } from "./TiltRuler";
import type { Cropping } from "./use-cropping";

/** Tilt, proportions, quarter turns and mirroring. */
export function CropTools({ cropping }: { cropping: Cropping }) {
  const translate = useTranslate();
  // A single preset leaves nothing to choose, so its chip is left out, but the empty row still
  // takes the free width and keeps the buttons at the right.
  const { transform, presets, presetId } = cropping;
  return (
    <>
      <TiltRuler value={transform.tilt} onChange={cropping.setTilt} />
      <div className="flex items-center gap-2">
        <div className="flex min-w-0 flex-1 gap-0.5 sideways">
          {presets.length > 1 &&
            presets.map(({ id, label, labelKey }) => (
              <Chip
                key={id}
                aria-pressed={id === presetId}
                className={cn(id === presetId && "bg-tint-pressed text-foreground")}
                onClick={() => cropping.choosePreset(id)}
              >
                {labelKey ? translate(labelKey) : label}
              </Chip>
            ))}
        </div>
        <CropToolButton
          icon={<RotateCw />}
          title={translate("ulmera.middle.attachments.editor.rotate90")}
          onClick={cropping.turn}
        />
        <CropToolButton
          icon={<TrianglesCenterlineDashedVertical />}
          title={translate("ulmera.middle.attachments.editor.flip")}
          active={transform.flipH}
          onClick={cropping.mirror}
        />
      </div>
    </>
  );
}
