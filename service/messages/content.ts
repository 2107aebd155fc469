import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import {
  ContentKind,
  type FormattedText,
  type Message,
  type MessageEntity,
  type ScheduledMessage,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import { idText } from "../core/ids";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { firstLink } from "./links";

/** What a person wants to send, at once or later. Only what is sent at once can ask or list things. */
export type Content = Pick<
  ScheduledMessage,
  "text" | "fileIds" | "groupedId" | "replyToMsgId" | "replyQuote" | "threadRootMsgId"
> &
  Partial<Pick<SendMessageRequest, "poll" | "todo">>;

/** What lives on beside its message: it can't be edited, and a copy would lack votes and ticks. */
export const isPollOrTodo = ({ contentKind }: Message): boolean =>
  contentKind === ContentKind.POLL || contentKind === ContentKind.TODO;

/** Only bots put buttons and keyboards beside their words. */
export const isBot = (tx: Transaction, userId: string): boolean =>
  tx.tables.users.get(userId)?.kind === UserKind.BOT;

/** The longest texts in UTF-16 code units, as the schema names them. */
export const longest = {
  message: 32_768,
  title: 255,
  item: 100,
  language: 40,
  address: 2048,
} as const;
const MOST_ENTITIES = 4000;
const MOST_FILES = 100;

const isShortEntity = ({ kind }: MessageEntity): boolean => {
  if (kind.case === "pre") return kind.value.language.length <= longest.language;
  return kind.case !== "textUrl" || kind.value.url.length <= longest.address;
};

export const isShort = ({ text, entities }: FormattedText, most: number): boolean =>
  text.length <= most && entities.length <= MOST_ENTITIES;

/** Refuses a text that would take its readers' pages long to show. */
export function requireShort(text: FormattedText | undefined, most: number): void {
  if (!text) return;
  if (!isShort(text, most)) {
    throw invalid(`a text has more than ${most} characters or ${MOST_ENTITIES} entities`);
  }
  if (!text.entities.every(isShortEntity)) {
    throw invalid("the language of a block of code or the address of a link is too long");
  }
}

export function requireFewFiles({ fileIds }: Pick<Content, "fileIds">): void {
  if (fileIds.length > MOST_FILES) throw invalid(`a message has up to ${MOST_FILES} files`);
}

export const hasWords = (text: FormattedText | undefined): boolean => !!text?.text.trim();

function kindOfFile({ image, video, audio }: MediaFile): ContentKind {
  if (audio?.isVoice) return ContentKind.VOICE;
  if (video) return video.isRound ? ContentKind.VIDEO_NOTE : ContentKind.VIDEO;
  if (audio) return ContentKind.MUSIC;
  return image ? ContentKind.PHOTO : ContentKind.FILE;
}

/**
 * The kinds that a message holds, its own kind first. A content policy looks at all of them: a link
 * below a photo is still a link.
 */
export function kindsOf(
  tx: Transaction,
  { text, fileIds, poll, todo }: Pick<Content, "text" | "fileIds" | "poll" | "todo">,
): ContentKind[] {
  const files = fileIds.flatMap((id) => tx.tables.files.get(idText(id)) ?? []);
  const kinds = [
    ...(poll ? [ContentKind.POLL] : []),
    ...(todo ? [ContentKind.TODO] : []),
    ...files.map(kindOfFile),
    ...(firstLink(text) ? [ContentKind.LINK] : []),
  ];
  if (kinds.length > 0) return kinds;
  if (!hasWords(text)) throw invalid("the message is empty");
  return [ContentKind.TEXT];
}
