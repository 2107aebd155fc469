/*
 * Edits one photo in two modes, cropping and drawing, and exports the result as a new file. The
 * decoded image feeds both `useCropping` and `useDrawing`, and the stage shows them together, so
 * strokes stay visible while cropping. The mode decides who gets the pointer: the crop overlay and
 * moving the picture, or the draw layer, which takes strokes only while it has a pen. Finishing
 * gathers the transform, the crop and the drawn layer for the export.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { CropOverlay } from "@/ui/crop/CropOverlay";
import { CropTools } from "@/ui/crop/CropTools";
import { EditorFrame, EditorTools } from "@/ui/crop/EditorFrame";
import { PictureStage } from "@/ui/crop/PictureStage";
import { CROP_PRESETS } from "@/ui/crop/presets";
import { useCropping } from "@/ui/crop/use-cropping";
import { useDecodedImage } from "@/ui/crop/use-decoded-image";
import { useExport } from "@/ui/crop/use-export";
import { DrawLayer } from "./DrawLayer";
import { DrawTools } from "./DrawTools";
import type { Pen } from "./drawing";
import { exportEditedImage } from "./export-edited-image";
import { useDrawing } from "./use-drawing";

export type ImageEditorProps = {
  file: File;
  onCancel: () => void;
  /** Gets the new picture in place of the file. */
  onSave: (file: File) => void;
};

type Mode = "crop" | "draw";
const modes: readonly Mode[] = ["crop", "draw"];
/**
 * The color is one of the palette in `DrawTools` and the width lies within its slider, so the
 * tools show both from the start.
 */
const firstPen: Pen = { color: "#ff3b30", width: 10, isEraser: false };

/** Crops, turns, tilts and mirrors a photo before it is sent, and draws on it. */
export function ImageEditor({ file, onCancel, onSave }: ImageEditorProps) {
  const translate = useTranslate();
  const [mode, setMode] = useState<Mode>("crop");
  // Kept here because the tools are unmounted while cropping; color, width and eraser survive a
  // change of mode.
  const [pen, setPen] = useState(firstPen);
  // What can't be decoded leaves the editor empty: only cancelling makes sense then.
  const image = useDecodedImage(file, () => {});
  const cropping = useCropping(image, CROP_PRESETS, { keepsPlace: true });
  const drawing = useDrawing(image, cropping);
  const { isBusy, save } = useExport(onSave);
  const { transform, crop } = cropping;
  const isDrawing = mode === "draw";
  const title = translate(`ulmera.middle.attachments.editor.${mode}`);

  // Does nothing until there is an image and a crop with some width. The crop is taken from
  // `framed()` and replaces whatever the transform may carry under that name. Without a drawing
  // the layer is null. The name and type of the original file go along to the export, and its
  // result reaches `onSave` through `useExport`.
  const finish = () => {
    if (!image || crop.width <= 0) return;
    const cut = { ...transform, crop: cropping.framed() };
    const layer = drawing?.canvas ?? null;
    void save(() => exportEditedImage(image, cut, layer, file.name, file.type));
  };

  return (
    <EditorFrame
      title={title}
      isBusy={isBusy || !image}
      middle={
        <SegmentedControl
          value={mode}
          onChange={setMode}
          options={modes.map((value) => ({
            value,
            label: translate(`ulmera.middle.attachments.editor.${value}`),
          }))}
        />
      }
      onCancel={onCancel}
      onDone={finish}
    >
      <PictureStage
        image={image}
        cropping={cropping}
        title={title}
        isMovable={!isDrawing}
        layer={drawing && <DrawLayer drawing={drawing} pen={isDrawing ? pen : null} />}
      >
        <CropOverlay cropping={cropping} interactive={!isDrawing} />
      </PictureStage>
      {isDrawing ? (
        <DrawTools pen={pen} onPenChange={setPen} onUndo={() => drawing?.undo()} />
      ) : (
        <EditorTools>
          <CropTools cropping={cropping} />
        </EditorTools>
      )}
    </EditorFrame>
  );
}
