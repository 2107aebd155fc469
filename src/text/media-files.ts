import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Maybe } from "./records";

/** A photo or a video, shown as a picture. */
export const isVisualFile = (file: Maybe<MediaFile>): boolean => !!(file?.image || file?.video);

/** "PDF": what a file is, by the end of its name. */
export function fileExtensionLabel({ fileName }: Pick<MediaFile, "fileName">): string {
  const ending = fileName.slice(fileName.lastIndexOf(".") + 1);
  return (ending.match(/[\p{L}\p{N}]/gu) ?? []).slice(0, 4).join("").toUpperCase();
}
