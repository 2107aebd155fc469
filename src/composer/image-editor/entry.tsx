import { Suspense } from "react";
import { lazyPart } from "@/shell/lazy-part";
import type { ImageEditorProps } from "./ImageEditor";

const LoadedEditor = lazyPart(async () => (await import("./ImageEditor")).ImageEditor);

/** The editor of photos that wait to be sent; its code loads when it first opens. */
export function ImageEditor(props: ImageEditorProps) {
  return (
    <Suspense fallback={null}>
      <LoadedEditor {...props} />
    </Suspense>
  );
}
