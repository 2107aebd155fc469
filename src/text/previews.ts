import type { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { truncateWithEllipsis } from "./characters";
import { type Maybe, type RecordsById, recordOf } from "./records";
import { serviceActionText } from "./service-labels";
import { findJoinLinkInText } from "./share-links";

/** Texts of a poll or to-do list. They aren't in the message but in the loaded window. */
export type PreviewOverride = { pollQuestion?: string; todoTitle?: string };

export type PreviewSources = {
  files?: RecordsById<MediaFile>;
  /** For the new owner's name. */
  users?: RecordsById<User>;
  chatKind?: ChatKind;
  override?: PreviewOverride;
  /** An unsent text stands before everything else. */
  draftText?: string;
};

/**
 * More than any line shows. Browsers need seconds to lay out a very long line in which directions
 * of writing alternate, so nothing longer gets there.
 */
const longestPreview = 200;
const shortened = (text: string) => truncateWithEllipsis(text, longestPreview);

function fileLabel(file: MediaFile | undefined): string {
  const type = file?.mime.split("/")[0];
  if (type === "image") return translate("ulmera.left.helpers.photo");
  if (type === "video") {
    return translate(`ulmera.left.helpers.${file?.video?.isRound ? "videoNote" : "video"}`);
  }
  if (type === "audio") {
    if (file?.audio?.isVoice) return translate("ulmera.left.helpers.voice");
    const names = [file?.audio?.title, file?.audio?.performer].filter(Boolean);
    return names.length > 0 ? `🎵 ${names.join(" — ")}` : translate("ulmera.left.helpers.audio");
  }
  return file?.fileName ? `📎 ${file.fileName}` : translate("ulmera.left.helpers.file");
}

/** What a message is, for one without words of its own. */
function wordlessPreview(message: Message, files: PreviewSources["files"]): string {
  const [firstFile] = message.fileIds;
  if (firstFile) return fileLabel(recordOf(files, uuidToString(firstFile)));
  if (message.forward) return translate("ulmera.left.helpers.forwardedMessage");
  return translate(`ulmera.left.helpers.${message.reply ? "reply" : "message"}`);
}

/** Whether the first share link in a text leads to a call. Most texts can't hold one. */
function invitesToCall(text: string): boolean {
  return text.includes("call/") && findJoinLinkInText(text)?.kind === "call";
}

function contentPreview(message: Message, text: string, sources: PreviewSources): string {
  const { files, users, chatKind, override } = sources;
  if (message.isDeleted) return translate("ulmera.left.helpers.deletedMessage");
  if (message.action) return serviceActionText(message.action, chatKind, users);
  if (message.contentKind === ContentKind.POLL) {
    const question = override?.pollQuestion;
    return question
      ? translate("ulmera.left.helpers.pollWithQuestion", { question })
      : translate("ulmera.left.helpers.poll");
  }
  if (message.contentKind === ContentKind.TODO) {
    const title = override?.todoTitle;
    return title
      ? translate("ulmera.left.helpers.todoWithTitle", { title })
      : translate("ulmera.left.helpers.todo");
  }
  if (!text) return wordlessPreview(message, files);
  return invitesToCall(text) ? translate("ulmera.calls.invite.title") : text;
}

/** The line under a chat's name. */
export function lastMessagePreview(message: Maybe<Message>, sources: PreviewSources = {}): string {
  if (sources.draftText) return shortened(sources.draftText);
  if (!message) return translate("ulmera.left.helpers.noMessages");
  return shortened(contentPreview(message, shortened(message.text?.text ?? ""), sources));
}

export function pollTodoPreview(override: Maybe<PreviewOverride>): string | null {
  if (override?.pollQuestion) return `📊 ${override.pollQuestion}`;
  return override?.todoTitle ? `☑️ ${override.todoTitle}` : null;
}

/** A message in one line, where others quote it or announce it. */
export function messagePreview(
  message: Message,
  files: RecordsById<MediaFile>,
  override?: PreviewOverride,
): string {
  if (message.isDeleted) return translate("ulmera.left.helpers.deletedMessage");
  const known = pollTodoPreview(override);
  if (known !== null) return shortened(known);
  const { contentKind, fileIds } = message;
  const hasWords = contentKind !== ContentKind.POLL && contentKind !== ContentKind.TODO;
  const text = hasWords ? (message.text?.text.trim() ?? "") : "";
  if (text && fileIds.length === 0) return shortened(text);
  const label = shortened(contentPreview(message, "", { files }));
  return text ? `${label}, ${truncateWithEllipsis(text, 100)}` : label;
}

/** A few words of a message; null when it is gone. */
export function previewSnippet(
  message: Maybe<Message>,
  files: RecordsById<MediaFile>,
): string | null {
  if (!message || message.isDeleted) return null;
  return truncateWithEllipsis(messagePreview(message, files), 40) || null;
}
