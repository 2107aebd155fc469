import { Suspense } from "react";
import { useValue } from "@/lib/store/hooks";
import { lazyDialog } from "@/shell/lazy-part";
import { closeMediaViewer, mediaViewerStore } from "./media-viewer";

const MediaViewer = lazyDialog(async () => (await import("./MediaViewer")).MediaViewer);

/** Stands once in the page. The viewer loads with the first picture that is opened. */
export function MediaViewerHost() {
  const { isOpen } = useValue(mediaViewerStore);
  return (
    <Suspense>
      <MediaViewer open={isOpen} onOpenChange={closeMediaViewer} />
    </Suspense>
  );
}
