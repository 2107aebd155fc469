import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { ImageEditorProps } from "./ImageEditor";

type DialogProps = ImageEditorProps & { open: boolean; onOpenChange: () => void };

const LoadedEditor = lazyDialog<DialogProps>(
  async () => (await import("./ImageEditor")).ImageEditor,
);

/** The editor of photos that wait to be sent; its code loads when it first opens. */
export const ImageEditor = (props: ImageEditorProps) => (
  <Suspense>
    <LoadedEditor {...props} open onOpenChange={props.onCancel} />
  </Suspense>
);
