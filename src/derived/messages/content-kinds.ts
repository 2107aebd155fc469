import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidToString } from "@/schema/ids";
import type { RecordsById } from "@/text/records";

/** What people share in a chat, by the tab that lists it. */
export const CONTENT_TAB_KINDS = {
  media: [ContentKind.PHOTO, ContentKind.VIDEO],
  links: [ContentKind.LINK],
  files: [ContentKind.FILE],
  voice: [ContentKind.VOICE],
  music: [ContentKind.MUSIC],
  polls: [ContentKind.POLL],
  checklists: [ContentKind.TODO],
} as const satisfies Record<string, readonly ContentKind[]>;

export type ContentTabId = keyof typeof CONTENT_TAB_KINDS;

/** What it asks or lists comes apart from the message. */
export const isPollOrTodo = ({ contentKind }: Message): boolean =>
  contentKind === ContentKind.POLL || contentKind === ContentKind.TODO;

export function contentKindOfFile({ image, video, audio }: MediaFile): ContentKind {
  if (video) return video.isRound ? ContentKind.VIDEO_NOTE : ContentKind.VIDEO;
  if (audio) return audio.isVoice ? ContentKind.VOICE : ContentKind.MUSIC;
  return image ? ContentKind.PHOTO : ContentKind.FILE;
}

/** What a message counts as. Among files whatever can be seen or heard comes before documents. */
export function contentKindOfMessage(message: Message, files: RecordsById<MediaFile>): ContentKind {
  const kinds = message.fileIds.flatMap((id) => {
    const file = files.get(uuidToString(id) ?? "");
    return file ? contentKindOfFile(file) : [];
  });
  const [first] = kinds;
  if (first !== undefined) return kinds.find((kind) => kind !== ContentKind.FILE) ?? first;
  // A link counts before its page is known, and without one.
  const isLink = message.webPageId !== undefined || message.contentKind === ContentKind.LINK;
  return isLink && message.fileIds.length === 0 ? ContentKind.LINK : ContentKind.UNSPECIFIED;
}
