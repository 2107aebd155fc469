/*
 * Shows the palette, the width slider, the eraser and the undo button for drawing on a picture. It
 * keeps no state: each control builds a whole new pen from the current one and gives it to
 * `onPenChange`, and the owner passes it back in. Undo doesn't touch the pen and is simply
 * reported.
 */
import { Eraser, Undo2 } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Slider } from "@/ui/controls/Slider";
import { focusRing } from "@/ui/controls/styles";
import { CropToolButton } from "@/ui/crop/CropToolButton";
import { EditorTools } from "@/ui/crop/EditorFrame";
import type { Pen } from "./drawing";

/**
 * Each string is at once the fill, the key and the spoken label of its button, so none may appear
 * twice.
 */
const colors = [
  "#ffffff",
  "#1f1f1f",
  "#ff3b30",
  "#ff9500",
  "#ffd60a",
  "#34c759",
  "#0a84ff",
  "#bf5af2",
  "#ff2d92",
];
/**
 * In pixels of the picture, like the pen's width; spread into the slider as its bounds.
 */
const widths = { min: 2, max: 48 };

type Props = { pen: Pen; onPenChange: (pen: Pen) => void; onUndo: () => void };

/** What to draw with. */
export function DrawTools({ pen, onPenChange, onUndo }: Props) {
  const translate = useTranslate();
  return (
    <EditorTools className="flex-row flex-wrap content-center items-center gap-x-5 gap-y-3 px-1">
      <div className="flex justify-between gap-2.5 max-sm:w-full">
        {colors.map((color) => {
          // While erasing, no color is marked, yet the pen keeps its own: switching the eraser off
          // brings it back. Choosing a color also ends erasing.
          const isChosen = color === pen.color && !pen.isEraser;
          return (
            <button
              key={color}
              type="button"
              aria-label={color}
              aria-pressed={isChosen}
              onClick={() => onPenChange({ ...pen, color, isEraser: false })}
              className={cn(
                "relative size-7 rounded-full inset-ring-1 inset-ring-foreground/20 after:absolute after:-inset-1.5",
                isChosen && "ring-2 ring-primary-text ring-offset-3 ring-offset-popover",
                focusRing,
              )}
              style={{ backgroundColor: color }}
            />
          );
        })}
      </div>
      <Slider
        value={[pen.width]}
        onValueChange={([width = pen.width]) => onPenChange({ ...pen, width })}
        {...widths}
        aria-label={translate("ulmera.middle.attachments.editor.draw")}
        aria-valuetext={`${pen.width} px`}
        className="w-auto flex-1"
      />
      <div className="flex gap-1">
        <CropToolButton
          icon={<Eraser />}
          title={translate("ulmera.middle.attachments.editor.eraser")}
          active={pen.isEraser}
          onClick={() => onPenChange({ ...pen, isEraser: !pen.isEraser })}
        />
        <CropToolButton
          icon={<Undo2 />}
          title={translate("ulmera.middle.attachments.editor.undo")}
          onClick={onUndo}
        />
      </div>
    </EditorTools>
  );
}
