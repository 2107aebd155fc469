/*
 * Shows the files from `mediaViewerStore` in a full-window dialog, starting at the index given
 * there. Buttons, arrow keys and the gestures of `usePictureView` all lead to `step`, which
 * changes the index and resets zoom and position. The caller owns `open`; a press on the free area
 * or going Back asks it to close. The bar, the stage and the zoom label are drawn from the same
 * file and view.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import { type MouseEvent, useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { keepOpenForAbove } from "@/ui/overlays/above-dialogs";
import { returnFocus } from "@/ui/overlays/focus-trail";
import { OverlayBackdrop, OverlayRoot } from "@/ui/overlays/OverlayPanel";
import { OverlayLayer, useOverlayLevel } from "@/ui/overlays/overlay-level";
import { MediaViewerStage } from "./MediaViewerStage";
import { mediaViewerStore } from "./media-viewer";
import { usePictureView } from "./use-picture-view";
import { ViewerBar } from "./ViewerBar";
import { MIN_ZOOM } from "./zoom";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** Photos and videos over the whole window, one at a time. */
export function MediaViewer({ open, onOpenChange }: Props) {
  const { files, initialIndex } = useValue(mediaViewerStore);
  const [index, setIndex] = useState(initialIndex);
  // Kept as state and not as a ref: when the content mounts, this renders again and
  // `usePictureView` gets the element.
  const [area, setArea] = useState<HTMLElement | null>(null);
  // `step` is declared further down and itself needs `reset` from this call. The arrow function
  // looks it up only when a gesture happens; passing `step` directly would throw here.
  const { view, reset, zoomBy, dragProps } = usePictureView(area, (by) => step(by));
  const level = useOverlayLevel("viewer");
  const close = () => onOpenChange(false);
  // It covers the whole window: Back must not change what nobody sees.
  useHistoryLayer(open, close, "dialog");

  // The index outlives a closing, so each opening has to set it again. A layout effect does so
  // before the browser paints, and the picture seen last time doesn't flash up. `reset` must stay
  // the same function between renders, or this would keep returning to the first picture shown.
  useLayoutEffect(() => {
    if (!open) return;
    setIndex(initialIndex);
    reset();
  }, [open, initialIndex, reset]);

  // Goes round at both ends. With 5 files, a step of -1 from 0 gives (0 - 1 + 5) % 5 = 4, and a
  // step of 1 from 4 gives 0. The length is added because `%` keeps the sign of a negative number.
  // The view is reset so that the next picture doesn't inherit the zoom.
  const step = (by: number) => {
    setIndex((last) => (last + by + files.length) % files.length);
    reset();
  };
  useArrowKeys(open, step);

  // When a shorter list has just come in, the old index may point past its end. The file is then
  // undefined and the dialog stays closed until the index is set.
  const file = files[index];
  return (
    <OverlayRoot open={open && file !== undefined} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <OverlayBackdrop
          style={{ zIndex: level }}
          className="bg-overlay sm:bg-overlay/80 sm:backdrop-blur-md sm:backdrop-brightness-50"
        />
        <Primitive.Content
          ref={setArea}
          data-slot="media-viewer"
          aria-describedby={undefined}
          style={{ zIndex: level }}
          onClick={close}
          onInteractOutside={keepOpenForAbove}
          onOpenAutoFocus={(event) => {
            // Radix would focus the first control inside. Focusing the content itself puts the
            // keyboard in the dialog without marking a button.
            event.preventDefault();
            (event.currentTarget as HTMLElement).focus();
          }}
          onCloseAutoFocus={(event) => {
            // Takes the return of the focus away from Radix and leaves it to `returnFocus`.
            event.preventDefault();
            returnFocus(event.currentTarget as Element);
          }}
          className="backdrop-motion fixed inset-0 top-(--titlebar-h) grid touch-none select-none place-items-center overflow-hidden text-overlay-foreground outline-hidden"
        >
          {file && (
            <OverlayLayer level={level}>
              <ViewerBar
                file={file}
                counter={files.length > 1 ? `${index + 1} / ${files.length}` : ""}
                onZoom={zoomBy}
              />
              <MediaViewerStage
                key={`${index} ${uuidToString(file.id)}`}
                media={file}
                view={view}
                {...dragProps}
              />
              {files.length > 1 && <SideButtons onStep={step} />}
              {view.zoom !== MIN_ZOOM && <ZoomPill zoom={view.zoom} />}
            </OverlayLayer>
          )}
        </Primitive.Content>
      </Primitive.Portal>
    </OverlayRoot>
  );
}

/**
 * Listens on the window while the viewer is open, so the arrows work wherever the focus is.
 */
function useArrowKeys(isOpen: boolean, step: (by: number) => void): void {
  // An effect event calls the `step` of the latest render, with the current number of files, while
  // the listener is added just once per opening.
  const press = useEffectEvent((event: KeyboardEvent) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Keys other than the two arrows have no entry and keep their usual effect.
    if (by === undefined) return;
    // A video that has the focus would jump as well.
    event.preventDefault();
    step(by);
  });
  useEffect(() => {
    if (!isOpen) return;
    const listen = (event: KeyboardEvent) => press(event);
    addEventListener("keydown", listen);
    return () => removeEventListener("keydown", listen);
  }, [isOpen]);
}

function SideButtons({ onStep }: { onStep: (by: number) => void }) {
  const translate = useTranslate();
  // The sign of `by` decides both the direction and the arrow that is drawn.
  const button = (by: number, label: string, className: string) => (
    <button
      type="button"
      aria-label={label}
      onClick={(event: MouseEvent) => {
        // The buttons lie inside the content, where a click closes the viewer; without this,
        // turning to the next file would also close it.
        event.stopPropagation();
        onStep(by);
      }}
      className={cn(
        "-translate-y-1/2 absolute top-1/2 grid size-12 place-items-center rounded-full bg-overlay/45 transition-colors hover:bg-overlay-foreground/20 focus-visible:inset-ring-2 focus-visible:inset-ring-overlay-foreground sm:size-16 sm:bg-overlay-foreground/10 [&_svg]:size-7",
        className,
      )}
    >
      {by < 0 ? <ChevronLeft aria-hidden="true" /> : <ChevronRight aria-hidden="true" />}
    </button>
  );
  return (
    <>
      {button(-1, translate("ulmera.middle.media.previous"), "left-2.5 sm:left-6")}
      {button(1, translate("ulmera.middle.media.next"), "right-2.5 sm:right-6")}
    </>
  );
}

/**
 * The caller mounts it only while the zoom differs from `MIN_ZOOM`. A zoom of 1.256 reads as 126%.
 * Presses pass through it to what lies beneath, and as an `output` element its changes can be
 * announced by screen readers.
 */
function ZoomPill({ zoom }: { zoom: number }) {
  const translate = useTranslate();
  return (
    <output className="pointer-events-none absolute bottom-[calc(2rem+var(--safe-bottom))] rounded-full bg-overlay/55 px-3 py-1 font-semibold text-sm tabular-nums">
      {`${translate("ulmera.middle.media.zoom")}: ${Math.round(zoom * 100)}%`}
    </output>
  );
}
