import { useRef, useState } from "react";
import { cn } from "@/ui/cn";
import { useOriginalMediaUrl } from "@/widgets/media/original-url";
import { useOnScreen } from "@/widgets/media/use-on-screen";

/** Phones draw no frame before a place in the film is asked for. */
const beginning = "#t=0.1";

/**
 * The beginning of a video over its preview, which may be an empty picture. Loads no more of the
 * film than that takes.
 */
export function VideoFrame({ fileId }: { fileId: string | null }) {
  const area = useRef<HTMLSpanElement>(null);
  const url = useOriginalMediaUrl(fileId, useOnScreen(area));
  const [shownUrl, setShownUrl] = useState<string | null>(null);
  return (
    <span ref={area} aria-hidden="true" className="pointer-events-none absolute inset-0">
      {url && (
        <video
          src={`${url}${beginning}`}
          muted
          playsInline
          preload="metadata"
          onLoadedData={() => setShownUrl(url)}
          className={cn(
            "size-full object-cover transition-opacity duration-200",
            shownUrl !== url && "opacity-0",
          )}
        />
      )}
    </span>
  );
}
