/** A file that goes with the message. */
export type ComposerAttachment = {
  readonly file: File;
  /** As it is, with its name, not as a photo or a video. */
  readonly asDocument: boolean;
};

/** Set by those who know how a dropped file is meant, since a list of files has no room for more. */
type MarkedFile = File & { __ulmeraAsDocument?: unknown };

export const isSentAsDocument = (file: File): boolean =>
  (file as MarkedFile).__ulmeraAsDocument === true;

export const isImage = ({ type }: File): boolean => type.startsWith("image/");
export const isVideo = ({ type }: File): boolean => type.startsWith("video/");
export const isAudio = ({ type }: File): boolean => type.startsWith("audio/");

const objectUrls = new WeakMap<File, string>();

/** The address under which the page shows a file: the same one for as long as the file lives. */
export function attachmentObjectUrl(file: File): string {
  const url = objectUrls.get(file) ?? URL.createObjectURL(file);
  objectUrls.set(file, url);
  return url;
}

/** For a file that won't be sent: the browser keeps its bytes for as long as it has an address. */
export function dropObjectUrl(file: File): void {
  const url = objectUrls.get(file);
  if (url === undefined) return;
  URL.revokeObjectURL(url);
  objectUrls.delete(file);
}
