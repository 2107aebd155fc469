import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { ImageEditorProps } from "./ImageEditor";

type DialogProps = ImageEditorProps & { open: boolean; onOpenChange: () => void };

const LoadedEditor = lazyDialog<DialogProps>(
  async () => (await import("./ImageEditor")).ImageEditor,
);

/** Brings its code: the editor opens as soon as a photo is chosen. */
export const loadImageEditor = LoadedEditor.load;

/** The editor of photos that wait to be sent; its code loads when it first opens. */
export const ImageEditor = (props: ImageEditorProps) => (
  <Suspense>
    <LoadedEditor {...props} open onOpenChange={props.onCancel} />
  </Suspense>
);
