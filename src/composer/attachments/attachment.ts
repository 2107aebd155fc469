import { endLocalAddress, localAddress } from "@/client/files/local-addresses";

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

/** The address under which the page shows a file. */
export const attachmentObjectUrl = (file: File): string => localAddress(file);

/** For a file that won't be sent. */
export const dropObjectUrl = (file: File): void => endLocalAddress(localAddress(file));
