import { type Attachments, isVideo } from "@/composer/attachments/entry";
import { ImageEditor } from "@/composer/image-editor/entry";
import { type EditedVideo, VideoEditorLazy } from "@/composer/video-editor/entry";
import { rememberVideoFacts } from "./prepare-media";

/** The editor of the attachment that was opened. */
export function AttachmentEditor({ attachments }: { attachments: Attachments }) {
  const { opened: file, close, replaceOpened } = attachments;
  if (!file) return null;
  if (!isVideo(file)) return <ImageEditor file={file} onCancel={close} onSave={replaceOpened} />;
  const save = ({ file: edited, thumb: _, ...facts }: EditedVideo) => {
    rememberVideoFacts(edited, facts);
    replaceOpened(edited);
  };
  return <VideoEditorLazy file={file} onCancel={close} onSave={save} />;
}
