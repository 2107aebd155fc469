/*
 * Draws the strip for one pinned message: a position ladder, a thumbnail, a title with the message
 * text, and the controls. It holds no state; the model passes in the current position and the
 * callbacks, so a press on an arrow shows another message only once the owner passes new values.
 * With a single pin the ladder, the counter in the title and the arrows all fall away.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ChevronDown, ChevronUp, List, Pin } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { MessageMediaThumb } from "@/ui/peer/MessageMediaThumb";
import { HeaderStripRow } from "@/widgets/header-strip/HeaderStripRow";
import { pinSegments } from "./pin-segments";

/**
 * The whole input of the bar. `index` and `total` must belong to the same list, since the title
 * and the ladder are both worked out from the pair.
 */
export type PinnedBarModel = {
  /** From 1, the oldest first. */
  readonly index: number;
  /**
   * Above 1 it brings the arrows and the "index of total" title; at 1 the title is the one for a
   * single pin.
   */
  readonly total: number;
  readonly text: string;
  readonly file: MediaFile | null;
  /**
   * Sets the text in a monospaced font and changes nothing else.
   */
  readonly isCode: boolean;
  readonly onClick: () => void;
  /**
   * Reached through the up arrow, which is hidden on narrow screens together with the down arrow.
   */
  readonly onPrev: () => void;
  readonly onNext: () => void;
  /** Absent while there is no place that lists them all. */
  readonly onToggleList?: () => void;
  /**
   * Matters only beside `onToggleList`: it marks the list button as pressed, for the eye and for
   * screen readers.
   */
  readonly listOpen: boolean;
};

/** A pinned message under the head of its chat. */
export function PinnedBar({ index, total, text, file, isCode, ...bar }: PinnedBarModel) {
  const translate = useTranslate();
  const isOneOfMany = total > 1;
  return (
    <HeaderStripRow
      size="interactive"
      className="h-16 low:hidden"
      icon={<Pin aria-hidden="true" className="size-4 shrink-0 text-accent" />}
      content={
        <>
          <PinnedPositionIndicator index={index} total={total} />
          <MessageMediaThumb file={file} className="size-9 rounded-sm" />
          <button
            type="button"
            onClick={bar.onClick}
            className={cn("min-w-0 flex-1 rounded-md text-left", focusRing)}
          >
            <span className="block truncate font-semibold text-accent text-xs">
              {isOneOfMany
                ? translate("ulmera.middle.column.pinnedMessage", { index, total })
                : translate("ulmera.middle.column.pinnedMessageSingle")}
            </span>
            <span className={cn("block truncate text-sm", isCode && "font-mono")}>{text}</span>
          </button>
        </>
      }
      controls={
        <div className="flex shrink-0 gap-0.5">
          {isOneOfMany && (
            <>
              <IconButton
                size="sm"
                icon={<ChevronUp />}
                title={translate("ulmera.middle.column.previousPinned")}
                onClick={bar.onPrev}
                className="max-sm:hidden"
              />
              <IconButton
                size="sm"
                icon={<ChevronDown />}
                title={translate("ulmera.middle.column.nextPinned")}
                onClick={bar.onNext}
                className="max-sm:hidden"
              />
            </>
          )}
          {bar.onToggleList && (
            <IconButton
              size="sm"
              icon={<List />}
              title={translate("ulmera.middle.pinned.showAll")}
              aria-pressed={bar.listOpen}
              active={bar.listOpen}
              onClick={bar.onToggleList}
            />
          )}
        </div>
      }
    />
  );
}

/** Which of the pinned messages is shown, as a small ladder. */
export function PinnedPositionIndicator({ index, total }: { index: number; total: number }) {
  // One pin has no position to tell, and leaving here also keeps a total of 0 away from the
  // segment count.
  if (total <= 1) return null;
  // The ladder has at most four marks. With 3 pins and index 3, mark 2 of 0 to 2 is lit; with 10
  // pins and index 4, (3 / 9) * 3 gives mark 1 of 0 to 3.
  const { count, active } = pinSegments(index, total);
  return (
    <span aria-hidden="true" className="flex h-8.5 w-0.5 shrink-0 flex-col gap-0.5">
      {Array.from({ length: count }, (_, segment) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: they differ by their place alone
          key={segment}
          className={cn("flex-1 rounded-full", segment === active ? "bg-accent" : "bg-accent/30")}
        />
      ))}
    </span>
  );
}
