export { AttachmentStrip } from "./AttachmentStrip";
export {
  attachmentObjectUrl,
  type ComposerAttachment,
  isAudio,
  isImage,
  isSentAsDocument,
  isVideo,
} from "./attachment";
export { type Attachments, useAttachments } from "./use-attachments";
