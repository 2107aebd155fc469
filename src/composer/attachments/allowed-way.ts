import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { type ComposerAttachment, isAudio, isImage, isVideo } from "./attachment";

type FileRights = Pick<
  ChatCapabilities,
  "canAttachPhotoVideo" | "canAttachFile" | "canAttachMusic"
>;

/**
 * The file as it may go out here: as it was meant, or else the other way, since a chat without photos
 * may still take pictures as files. Null where it may not go at all.
 */
export function inAllowedWay(
  attachment: ComposerAttachment,
  { canAttachPhotoVideo, canAttachFile, canAttachMusic }: FileRights,
): ComposerAttachment | null {
  const { file, asDocument } = attachment;
  const isMedia = isImage(file) || isVideo(file);
  const canPlay = isMedia ? canAttachPhotoVideo : isAudio(file) && canAttachMusic;
  if (asDocument ? canAttachFile : canPlay) return attachment;
  if (asDocument ? canPlay : canAttachFile) return { file, asDocument: !asDocument };
  return null;
}
