/*
 * Shows an editor for the opened attachment: videos get the video editor, anything else the image
 * editor. Both cancel through `close` and save through `replaceOpened`, which swaps the file first
 * and then calls `onSaved`.
 */
import { type Attachments, isVideo } from "@/composer/attachments/entry";
import { ImageEditor } from "@/composer/image-editor/entry";
import { type EditedVideo, VideoEditorLazy } from "@/composer/video-editor/entry";
import { rememberVideoFacts } from "./prepare-media";

type Props = {
  attachments: Attachments;
  /** The edited file is in its place. */
  onSaved: () => void;
};

/** The editor of the attachment that was opened. */
export function AttachmentEditor({ attachments, onSaved }: Props) {
  const { opened: file, close } = attachments;
  if (!file) return null;
  const replaceOpened = (edited: File) => {
    attachments.replaceOpened(edited);
    onSaved();
  };
  if (!isVideo(file)) return <ImageEditor file={file} onCancel={close} onSave={replaceOpened} />;
  const save = ({ file: edited, thumb: _, ...facts }: EditedVideo) => {
    // Noted for the edited file before it takes its place; `thumb` is left out.
    rememberVideoFacts(edited, facts);
    replaceOpened(edited);
  };
  return <VideoEditorLazy file={file} onCancel={close} onSave={save} />;
}
