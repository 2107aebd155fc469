export { AttachmentStrip } from "./AttachmentStrip";
export {
  attachmentObjectUrl,
  type ComposerAttachment,
  isAudio,
  isImage,
  isSentAsDocument,
  isVideo,
} from "./attachment";
export { pictureSizeOf } from "./picture-size";
export { type Attachments, useAttachments } from "./use-attachments";
