export { AttachmentStrip } from "./AttachmentStrip";
export {
  attachmentObjectUrl,
  type ComposerAttachment,
  isAudio,
  isImage,
  isSentAsDocument,
  isVideo,
} from "./attachment";
