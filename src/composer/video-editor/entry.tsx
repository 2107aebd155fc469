import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { VideoEditorProps } from "./VideoEditor";

export type { EditedVideo } from "./VideoEditor";

type DialogProps = VideoEditorProps & { open: boolean; onOpenChange: () => void };

const LoadedEditor = lazyDialog<DialogProps>(
  async () => (await import("./VideoEditor")).VideoEditor,
);

/** The editor of videos that wait to be sent; its code loads when it first opens. */
export const VideoEditorLazy = (props: VideoEditorProps) => (
  <Suspense>
    <LoadedEditor {...props} open onOpenChange={props.onCancel} />
  </Suspense>
);
