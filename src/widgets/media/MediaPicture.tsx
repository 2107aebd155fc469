import { type ReactNode, useState } from "react";
import { cn } from "@/ui/cn";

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

/** What the page has shown already appears at once, also after its message was scrolled away. */
const shownUrls = new Set<string>();

/** Fills its box, first with a blurred miniature, then with the picture itself. */
export function MediaPicture({ placeholder, missing, isOwn = false, onSize, ...props }: Props) {
  // Cameras write pictures that not every browser can show.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const url = props.url === brokenUrl ? null : props.url;
  const [loadedUrl, setLoadedUrl] = useState<string | null>(null);
  const isMissing = url === null && !placeholder;
  const isShown = !!url && (isOwn || loadedUrl === url || shownUrls.has(url));
  return (
    <span
      aria-hidden="true"
      className={cn(
        "pointer-events-none absolute inset-0 overflow-hidden",
        !placeholder && !isShown && "bg-tint-hover",
        !placeholder && !isShown && !isMissing && "shimmer",
        isMissing && "grid place-items-center text-muted-foreground",
      )}
    >
      {isMissing && missing}
      {placeholder && (
        <img src={placeholder} alt="" className="size-full scale-110 object-cover blur-[2px]" />
      )}
      {url && (
        <img
          src={url}
          alt=""
          draggable={false}
          decoding={isShown ? "sync" : "async"}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
            shownUrls.add(url);
            setLoadedUrl(url);
            if (width > 0 && height > 0) onSize?.({ width, height });
          }}
          onError={() => setBrokenUrl(url)}
          className={cn(
            "absolute inset-0 size-full object-cover transition-opacity duration-200",
            !isShown && "opacity-0",
          )}
        />
      )}
    </span>
  );
}
