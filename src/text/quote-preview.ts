import { base64Encode } from "@bufbuild/protobuf/wire";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Message, Message_MessageReply } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { truncateWithEllipsis } from "./characters";
import { isVisualFile } from "./media-files";
import { senderNameOf } from "./names";
import { messagePreview, type PreviewOverride } from "./previews";
import { type Maybe, type RecordsById, recordOf } from "./records";

/** What a reply shows of the message that it answers. */
export type QuotePreview = {
  author: string;
  text: string;
  /** The first picture or video, and the tiny picture that its record carries. */
  file: MediaFile | null;
  thumbUrl: string | null;
  isCode: boolean;
};

/** The tiny picture inside a file's record, as an address that needs no request. */
export function inlineThumbnailUrl(file: Maybe<MediaFile>): string | null {
  const variant = file?.variants.find(({ inlineBytes }) => inlineBytes.length > 0);
  return variant ? `data:image/jpeg;base64,${base64Encode(variant.inlineBytes)}` : null;
}

export function firstVisualFile(
  message: Maybe<Message>,
  files: RecordsById<MediaFile>,
): MediaFile | null {
  for (const id of message?.fileIds ?? []) {
    const file = recordOf(files, uuidToString(id));
    if (file && isVisualFile(file)) return file;
  }
  return null;
}

export function hasCodeEntity(message: Maybe<Message>): boolean {
  const entities = message?.text?.entities ?? [];
  return entities.some(({ kind }) => kind.case === "pre" || kind.case === "code");
}

/** `message` is the answered one, when it is loaded. */
export function buildQuotePreview(
  reply: Maybe<Message_MessageReply>,
  message: Maybe<Message>,
  users: RecordsById<User>,
  files: RecordsById<MediaFile>,
  override?: PreviewOverride,
): QuotePreview | null {
  if (!reply) return null;
  const author = message ? senderNameOf(message, users) : "";
  const text = reply.quote?.text || (message ? messagePreview(message, files, override) : "…");
  const file = firstVisualFile(message, files);
  return {
    author: author || translate("ulmera.middle.helpers.unknownAuthor"),
    text: truncateWithEllipsis(text, 140),
    file,
    thumbUrl: inlineThumbnailUrl(file),
    isCode: hasCodeEntity(message),
  };
}
