/*
 * Lays the waiting files out in a row that scrolls sideways, with a button for more at its end.
 * The parent owns the files and gets back positions, which each card's callbacks are bound to
 * here. Cards are keyed by the address of their file rather than by position, so a thumbnail stays
 * with its file when one before it is removed.
 */
import { Plus } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { AttachmentCard } from "./AttachmentCard";
import { attachmentObjectUrl } from "./attachment";

type AttachmentStripProps = {
  files: readonly File[];
  /** By position: the file goes out as it is. */
  asDocument: readonly boolean[];
  onOpen: (index: number) => void;
  onRemove: (index: number) => void;
  /**
   * When it is missing the cards get undefined instead of a wrapper, since they draw the button
   * for any function they receive.
   */
  onToggleAsDocument?: (index: number) => void;
  onAdd: () => void;
};

/** The files that wait to be sent, in their order. */
export function AttachmentStrip(props: AttachmentStripProps) {
  const { files, asDocument, onOpen, onRemove, onToggleAsDocument, onAdd } = props;
  const translate = useTranslate();
  const strip = useRef<HTMLUListElement>(null);

  // Runs once, as the list element stays the same while the strip is mounted. Removing needs the
  // very function that was added, which is why scrollSideways lives outside the component.
  useEffect(() => {
    const element = strip.current;
    // React's own listener couldn't keep the page from scrolling.
    element?.addEventListener("wheel", scrollSideways, { passive: false });
    return () => element?.removeEventListener("wheel", scrollSideways);
  }, []);

  return (
    <ul ref={strip} className="flex gap-2 sideways overscroll-x-contain">
      {files.map((file, index) => (
        <AttachmentCard
          key={attachmentObjectUrl(file)}
          file={file}
          isDocument={asDocument[index] ?? false}
          onOpen={() => onOpen(index)}
          onRemove={() => onRemove(index)}
          onToggleAsDocument={onToggleAsDocument && (() => onToggleAsDocument(index))}
        />
      ))}
      <li className="shrink-0">
        <button
          type="button"
          aria-label={translate("ulmera.middle.attachments.addFile")}
          className={cn(
            "grid size-36 place-content-center justify-items-center gap-1.5 rounded-lg border border-input border-dashed font-semibold text-muted-foreground text-sm",
            "transition-colors hover:bg-tint-hover hover:text-foreground active:bg-tint-pressed",
            focusRing,
          )}
          onClick={onAdd}
        >
          <Plus className="size-5" />
          {translate("common.actions.add")}
        </button>
      </li>
    </ul>
  );
}

/** A wheel that only turns up and down moves a strip that is longer than its place. */
function scrollSideways(event: WheelEvent): void {
  const strip = event.currentTarget as HTMLElement;
  // Nothing to scroll here, so the wheel is left to the page.
  if (strip.scrollWidth <= strip.clientWidth) return;
  // A wheel or touchpad that turns at least as far sideways is left to the browser: 3 down and 5
  // across returns here, 100 down and 0 across goes on.
  if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
  // Has to be prevented, or the page would move along with the strip. This holds at either end
  // too, where scrollLeft stays at its limit.
  event.preventDefault();
  strip.scrollLeft += event.deltaY;
}
