/*
 * Shows the picked screenshots as thumbnails, with a button to add more and one on each to remove
 * it. It keeps no list itself: picks and removals go up through the callbacks, and the new list
 * and any error come back as props. Each thumbnail manages the object URL for its own file.
 */
import { Image, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { canAddScreenshot, FEEDBACK_SCREENSHOTS_MAX, type Screenshot } from "./screenshots";

type Props = {
  screenshots: readonly Screenshot[];
  onRemove: (id: string) => void;
  /**
   * Gets the files as chosen. `accept` on the input is only a hint to the browser, so the receiver
   * can't rely on getting images or on their number.
   */
  onPick: (files: readonly File[]) => void;
  error: string | null;
};

export function FeedbackScreenshots({ screenshots, onRemove, onPick, error }: Props) {
  const translate = useTranslate();
  // The browser's own file input stays hidden; the button opens it through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  // Governs only the button and the hint. Pasted images don't pass through here, so the form
  // checks for room itself.
  const hasRoom = canAddScreenshot(screenshots.length);
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex flex-wrap items-center gap-2">
        {screenshots.map(({ id, file }) => (
          <ScreenshotThumb
            key={id}
            file={file}
            removeLabel={translate("ulmera.app.feedback.screenshots.remove")}
            onRemove={() => onRemove(id)}
          />
        ))}
        <Button
          variant="outline"
          size="sm"
          disabled={!hasRoom}
          onClick={() => chooser.current?.click()}
        >
          <Image />
          {translate("ulmera.app.feedback.screenshots.add")}
        </Button>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          multiple
          hidden
          onChange={({ currentTarget }) => {
            // Copied into an array first, since resetting the value below empties the input's own
            // list.
            onPick([...(currentTarget.files ?? [])]);
            // The same file may be chosen again.
            currentTarget.value = "";
          }}
        />
      </div>
      {!hasRoom && (
        <p className="text-muted-foreground text-xs">
          {translate("ulmera.app.feedback.screenshots.limit", { max: FEEDBACK_SCREENSHOTS_MAX })}
        </p>
      )}
      {error && (
        <p role="alert" className="text-destructive-text text-xs">
          {error}
        </p>
      )}
    </div>
  );
}

type ThumbProps = { file: File; removeLabel: string; onRemove: () => void };

function ScreenshotThumb({ file, removeLabel, onRemove }: ThumbProps) {
  // Undefined until the effect has run, so the first render shows an empty tile.
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const created = URL.createObjectURL(file);
    setUrl(created);
    // An object URL keeps its file in memory until it is revoked. Each one is released when the
    // file changes or the thumbnail goes away.
    return () => URL.revokeObjectURL(created);
  }, [file]);
  return (
    <div className="relative size-16 overflow-hidden rounded-lg bg-tint-hover">
      {url && <img src={url} alt={file.name} className="size-full object-cover" />}
      <button
        type="button"
        aria-label={removeLabel}
        onClick={onRemove}
        className={cn(
          "absolute top-1 right-1 grid size-5 place-items-center rounded-full bg-black/60 text-white after:absolute after:-inset-2 hover:bg-black/80",
          focusRing,
        )}
      >
        <X aria-hidden="true" className="size-3 stroke-2" />
      </button>
    </div>
  );
}
