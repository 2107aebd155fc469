import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { createRequest } from "./request";

/** Shows pictures and videos over the whole window, beginning with one of them. */
export const openMediaViewer = createRequest<{
  readonly files: readonly MediaFile[];
  readonly initialIndex?: number;
}>();
