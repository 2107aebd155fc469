/*
 * Joins the decoded picture, the state of the cropping and the export into one editor. The stage,
 * the frame and the tools get the same `cropping` object, so a change made in one shows in the
 * others. Done reads that state once and hands the cut to the export.
 */
import { useTranslate } from "@/i18n/i18n";
import { CropOverlay } from "./CropOverlay";
import { CropTools } from "./CropTools";
import { EditorFrame, EditorTools } from "./EditorFrame";
import { PictureStage } from "./PictureStage";
import { CROP_PRESETS, type CropPreset } from "./presets";
import { exportCroppedImage } from "./render";
import { useCropping } from "./use-cropping";
import { useDecodedImage } from "./use-decoded-image";
import { useExport } from "./use-export";

type Props = {
  file: File;
  onCancel: () => void;
  onSave: (file: File) => void;
  /**
   * `round` changes only the look of the frame: an oblong crop would give an ellipse, so a circle
   * needs presets that are square.
   */
  presets?: readonly CropPreset[];
  /** A round frame without corners to drag, for avatars. */
  round?: boolean;
};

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
  const cropping = useCropping(image, presets);
  const { isBusy, save } = useExport(onSave);
  const { transform, crop } = cropping;
  const title = translate("ulmera.middle.attachments.editor.crop");

  const finish = () => {
    // Done isn't disabled while the picture is missing or the frame has no width yet; a press then
    // does nothing.
    if (!image || crop.width <= 0) return;
    // `crop` is where the frame stands, but the picture can be zoomed and moved beneath it, so the
    // cut is asked for anew.
    const cut = { ...transform, crop: cropping.framed() };
    void save(() => exportCroppedImage(image, cut, file.name, file.type));
  };

  return (
    <EditorFrame title={title} isBusy={isBusy} onCancel={onCancel} onDone={finish}>
      <PictureStage image={image} cropping={cropping} title={title} isMovable>
        <CropOverlay cropping={cropping} round={round} />
      </PictureStage>
      <EditorTools>
        <CropTools cropping={cropping} />
      </EditorTools>
    </EditorFrame>
  );
}
