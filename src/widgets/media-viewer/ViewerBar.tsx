/*
 * Draws the strip along the top of the open picture, with a counter, zoom buttons, a download and
 * a cross. It holds no state: zoom presses go up as signed steps through `onZoom`, and the
 * download hands the file's id and name to `saveMediaFile`. The cross has no handler of its own,
 * so its press works by bubbling to what holds the bar. The title is a Radix part and has to be
 * rendered inside a Radix dialog.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { Download, X, ZoomIn, ZoomOut } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { MouseEvent } from "react";
import { saveMediaFile } from "@/client/files/save-media-file";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { IconButton } from "@/ui/controls/IconButton";
import { ZOOM_STEP } from "./zoom";

type Props = {
  file: MediaFile;
  /** Which of how many; empty for a single one. */
  counter: string;
  /**
   * Gets a difference to add, not a zoom to reach: 0.5 enlarges, -0.5 makes smaller.
   */
  onZoom: (step: number) => void;
};

/**
 * The bar itself lets presses through, and its children inherit that. Without
 * `pointer-events-auto` no button could be pressed.
 */
const button =
  "pointer-events-auto text-overlay-foreground hover:bg-overlay-foreground/15 hover:text-overlay-foreground";

/** What can be done with the picture. Presses between the buttons go to what lies below. */
export function ViewerBar({ file, counter, onZoom }: Props) {
  const translate = useTranslate();
  // Stopped here, or the press would bubble on to the viewer as the download's does, and zooming
  // would close it.
  const zoom = (step: number) => (event: MouseEvent) => {
    event.stopPropagation();
    onZoom(step);
  };
  return (
    <div className="pointer-events-none absolute inset-x-0 top-0 z-1 flex h-[calc(4rem+var(--safe-top))] items-center gap-1 pt-(--safe-top) pr-3 pl-5 sm:h-20 sm:bg-linear-to-b sm:from-overlay/70 sm:pr-5 sm:pl-6">
      <Primitive.Title className="mr-auto font-semibold text-sm tabular-nums">
        {counter}
        <span className="sr-only">{file.fileName || translate("ulmera.middle.media.file")}</span>
      </Primitive.Title>
      <IconButton
        icon={<ZoomOut />}
        title={translate("ulmera.middle.media.zoomOut")}
        onClick={zoom(-ZOOM_STEP)}
        className={button}
      />
      <IconButton
        icon={<ZoomIn />}
        title={translate("ulmera.middle.media.zoomIn")}
        onClick={zoom(ZOOM_STEP)}
        className={button}
      />
      {/* The press reaches the viewer too, which closes as the saving starts. */}
      <IconButton
        icon={<Download />}
        title={translate("ulmera.right.info.download")}
        onClick={() => saveMediaFile(uuidToString(file.id), file.fileName)}
        className={button}
      />
      <span aria-hidden="true" className="mx-2 h-6 w-px bg-overlay-foreground/25" />
      <IconButton icon={<X />} title={translate("common.actions.close")} className={button} />
    </div>
  );
}
