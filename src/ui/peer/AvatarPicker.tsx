/*
 * Shows an avatar as a button and leads a new picture from the choice to the store. A click opens
 * the hidden file input, a drop goes around it, and both end in `chosen`, which mounts the crop
 * editor. Saving there hands the framed file to `upload`, which closes the editor, stores the file
 * through `client` and gives the id to `onFile`. `isUploading` spans all of that last part and
 * turns the button off meanwhile, so that no second upload starts from it.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { Camera, ImageDown } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import { type DragEvent, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useUnsavedWork } from "@/lib/unsaved-work";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { Spinner } from "@/ui/controls/Spinner";
import { focusRing } from "@/ui/controls/styles";
import { ImageCropEditor } from "@/ui/crop/ImageCropEditor";
import { SQUARE_PRESET } from "@/ui/crop/presets";
import { avatarSizes } from "./avatar-sizes";
import { UserAvatar, type UserAvatarProps } from "./UserAvatar";

/** The part of the signed-in client that stores files. */
type Uploader = {
  /**
   * Just this one method is needed, so a small object will do in its place.
   */
  media: {
    upload: (file: { blob: Blob; mime: string; fileName: string }) => Promise<MediaFile>;
  };
};

/**
 * What goes on to `UserAvatar` unchanged in meaning. `user` isn't among them, because it may be
 * absent here.
 */
type Picture = "fileId" | "title" | "size" | "shape" | "className" | "fallbackColor";

type Props = Pick<UserAvatarProps, Picture> & {
  /** Absent for the picture of a chat. */
  user?: UserAvatarProps["user"];
  client: Uploader;
  /** Gets the id of the stored picture; the picker stays busy until it is done. */
  onFile: (fileId: string) => void | Promise<void>;
  disabled?: boolean;
  /** The small camera at the corner. */
  badge?: boolean;
};

/**
 * Made once, outside the component, so the editor gets the same array at every render.
 */
const presets = [SQUARE_PRESET];
const layer = "absolute inset-0 grid place-items-center text-overlay-foreground";

/** An avatar that takes a new picture by a click or a drop, frames and stores it. */
export function AvatarPicker({
  client,
  onFile,
  disabled = false,
  badge = true,
  user,
  size = "sm",
  shape = "circle",
  className,
  ...avatar
}: Props) {
  const translate = useTranslate();
  const input = useRef<HTMLInputElement>(null);
  const [chosen, setChosen] = useState<File | null>(null);
  const [isDraggedOver, setDraggedOver] = useState(false);
  const [isUploading, setUploading] = useState(false);
  // Covers the upload and the wait for `onFile`, but not a picture that is still being framed.
  useUnsavedWork(isUploading);
  const isOff = disabled || isUploading;
  const isSmall = size === "xs" || size === "sm";
  // The button, its focus ring and the layers over the picture share this corner, so that none
  // sticks out beyond the others.
  const corner = shape === "circle" ? "rounded-full" : avatarSizes[size].topicCorner;

  // For cancelling and for saving alike: without `chosen` the editor is unmounted.
  const close = () => {
    setChosen(null);
    // Else choosing the same file again would change nothing.
    if (input.current) input.current.value = "";
  };

  const upload = async (file: File) => {
    // The editor goes before the upload begins. `file` is the framed picture that it handed over,
    // so clearing `chosen` loses nothing.
    close();
    setUploading(true);
    try {
      // A file of unknown type has an empty `type`; the general binary type is sent then.
      const stored = await client.media.upload({
        blob: file,
        mime: file.type || "application/octet-stream",
        fileName: file.name,
      });
      const fileId = uuidToString(stored.id);
      // Awaited, so the spinner stays until the caller is done, too. If `onFile` rejects, that
      // ends in the same `catch` as a failed upload; without an id it isn't called at all.
      if (fileId) await onFile(fileId);
    } catch {
      // The old picture stays, and the upload reports its own failure to the telemetry.
    } finally {
      // Runs after success and failure alike, otherwise the button would stay off after a failed
      // upload.
      setUploading(false);
    }
  };

  const dragOver = (event: DragEvent) => {
    // During a drag the browser tells the types but doesn't give out the files, so whether it is
    // an image can be asked only at the drop. Dragged text or a link is left alone.
    if (isOff || !event.dataTransfer.types.includes("Files")) return;
    // This is what allows a drop here; without it the browser would send no `drop` event.
    event.preventDefault();
    setDraggedOver(true);
  };
  const drop = (event: DragEvent) => {
    // Stands before the checks: a file that isn't taken, such as a PDF, must not be opened by the
    // browser in place of the page.
    event.preventDefault();
    setDraggedOver(false);
    // Only the first file counts: of a PDF and a PNG dropped in this order, neither is taken.
    const file = event.dataTransfer.files[0];
    if (!isOff && file?.type.startsWith("image/")) setChosen(file);
  };

  return (
    <>
      <motion.button
        type="button"
        data-slot="avatar-picker"
        disabled={isOff}
        aria-label={translate("ulmera.app.avatarPicker.changePhoto")}
        aria-busy={isUploading || undefined}
        whileTap={{ scale: 0.96 }}
        transition={{ type: "spring", stiffness: 400, damping: 28 }}
        onClick={() => input.current?.click()}
        onDragOver={dragOver}
        onDragLeave={() => setDraggedOver(false)}
        onDrop={drop}
        className={cn(
          "group/picker relative inline-flex shrink-0",
          corner,
          focusRing,
          isDraggedOver && "ring-2 ring-primary",
        )}
      >
        <UserAvatar
          user={user}
          size={size}
          shape={shape}
          {...avatar}
          className={cn(shape === "rounded" && corner, className)}
        />
        <span className={cn("pointer-events-none absolute inset-0 overflow-hidden", corner)}>
          {isDraggedOver ? (
            <span className={cn(layer, "bg-overlay/55")}>
              <ImageDown className="size-1/3" />
            </span>
          ) : (
            <span
              className={cn(
                layer,
                "bg-overlay/45 opacity-0 transition-opacity",
                !isOff && "group-hover/picker:opacity-100",
              )}
            >
              <Camera className="size-1/3" />
            </span>
          )}
          <AnimatePresence>
            {isUploading && (
              <motion.span
                className={cn(layer, "bg-overlay/50")}
                initial={{ opacity: 0 }}
                animate={{ opacity: 1 }}
                exit={{ opacity: 0 }}
              >
                <Spinner className="size-1/3" />
              </motion.span>
            )}
          </AnimatePresence>
        </span>
        {badge && (
          <span
            className={cn(
              "absolute grid place-items-center rounded-full bg-primary text-primary-foreground shadow-[0_0_0_2px_var(--on)]",
              shape === "circle" ? "right-0 bottom-0" : "-right-1.5 -bottom-1.5",
              isSmall ? "size-4" : "size-7",
            )}
          >
            <Camera className={isSmall ? "size-2.5" : "size-4"} />
          </span>
        )}
      </motion.button>
      <input
        ref={input}
        type="file"
        accept="image/*"
        hidden
        onChange={(event) => setChosen(event.target.files?.[0] ?? null)}
      />
      {chosen && (
        <ImageCropEditor
          file={chosen}
          presets={presets}
          round
          onCancel={close}
          onSave={(file) => void upload(file)}
        />
      )}
    </>
  );
}
