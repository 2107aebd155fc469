import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ValueStore } from "@/lib/store/value-store";

export type MediaViewerState = {
  readonly isOpen: boolean;
  readonly files: readonly MediaFile[];
  /** Which of them is shown first. */
  readonly initialIndex: number;
};

/** What the full-screen viewer shows. While it is open, Escape is its own. */
export const mediaViewerStore = new ValueStore<MediaViewerState>({
  isOpen: false,
  files: [],
  initialIndex: 0,
});

export const openMediaViewer = (files: readonly MediaFile[], initialIndex = 0): void =>
  mediaViewerStore.set({ isOpen: true, files, initialIndex });

/** The files stay: they are still seen while the viewer goes away. */
export const closeMediaViewer = (): void =>
  mediaViewerStore.set({ ...mediaViewerStore.get(), isOpen: false });
