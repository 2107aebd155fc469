import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { clientValue } from "@/client/client-value";
import { openMediaViewer } from "@/shell/requests/media";

export type MediaViewerContent = {
  readonly isOpen: boolean;
  readonly files: readonly MediaFile[];
  /** The one that is shown first. */
  readonly initialIndex: number;
};

/** What the one viewer of the page shows. After closing the files stay for as long as it fades. */
export const mediaViewerStore = clientValue<MediaViewerContent>({
  isOpen: false,
  files: [],
  initialIndex: 0,
});

export function closeMediaViewer(): void {
  const content = mediaViewerStore.get();
  if (content.isOpen) mediaViewerStore.set({ ...content, isOpen: false });
}

openMediaViewer.take(({ files, initialIndex = 0 }) =>
  mediaViewerStore.set({ isOpen: true, files, initialIndex }),
);
