import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { usePicture } from "@/ui/use-picture";

export type PictureSize = { readonly width: number; readonly height: number };

type Props = {
  /** Undefined while it isn't known, null when there is none. */
  url: string | null | undefined;
  /** A tiny picture that is there at once. */
  placeholder: string | null;
  /** Stands in the place of a picture that there is none of. */
  missing?: ReactNode;
  /** The user's own copy: it is there already. */
  isOwn?: boolean;
  /** The picture's own, once it has loaded. */
  onSize?: (size: PictureSize) => void;
};

/** Fills its box, first with a blurred miniature, then with the picture itself. */
export function MediaPicture({ placeholder, missing, isOwn = false, onSize, ...props }: Props) {
  const { state, image, standIn } = usePicture(props.url, isOwn);
  // Cameras write pictures that not every browser can show.
  const url = state === "broken" ? null : props.url;
  const isMissing = url === null && !placeholder;
  /** What stood in its place stays below the picture until all of it is there. */
  const isBare = !placeholder && !(url && state === "there");
  return (
    <span
      aria-hidden="true"
      className={cn(
        "pointer-events-none absolute inset-0 overflow-hidden",
        isBare && "bg-tint-hover",
        isBare && !isMissing && "shimmer",
        isMissing && "grid place-items-center text-muted-foreground",
      )}
    >
      {isMissing && missing}
      {placeholder && (
        <img src={placeholder} alt="" className={cn(standIn.className, "scale-110 blur-[2px]")} />
      )}
      {url && (
        <img
          src={url}
          alt=""
          draggable={false}
          {...image}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
            image.onLoad();
            if (width > 0 && height > 0) onSize?.({ width, height });
          }}
        />
      )}
    </span>
  );
}
