import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { ContentKind, Message, Poll, Todo } from "@proto/ulmera/v1/domain/timeline_pb";
import { type TimelineWindow, windowMessages } from "@/client/world/timeline-window";
import {
  CONTENT_TAB_KINDS,
  type ContentTabId,
  contentKindOfMessage,
} from "@/derived/messages/content-kinds";
import type { SharedContent } from "@/derived/messages/shared-content";
import { uuidToString } from "@/schema/ids";
import { linkRun } from "@/text/auto-entities";
import { holdsSought } from "@/text/holds-sought";
import { lastMessagePreview } from "@/text/previews";
import { type RecordsById, recordOf } from "@/text/records";

type Files = RecordsById<MediaFile>;

/** A message that holds what a tab lists. */
export type SharedItem = {
  readonly message: Message;
  readonly poll?: Poll;
  readonly todo?: Todo;
};

function belongsTo(message: Message, tab: ContentTabId, window: TimelineWindow, files: Files) {
  const id = String(message.msgId);
  if (tab === "polls") return window.polls.has(id);
  if (tab === "checklists") return window.todos.has(id);
  if (window.polls.has(id) || window.todos.has(id)) return false;
  const kinds: readonly ContentKind[] = CONTENT_TAB_KINDS[tab];
  return kinds.includes(contentKindOfMessage(message, files));
}

/**
 * What was found, brought up to date by the part of the history that the client holds: what came or
 * changed since then did so there, and `isDeleted` knows what went elsewhere. The newest first.
 */
export function sharedItems(
  tab: ContentTabId,
  content: SharedContent | undefined,
  window: TimelineWindow | undefined,
  files: Files,
  isDeleted: (msgId: bigint) => boolean = () => false,
): readonly SharedItem[] {
  const found = (content?.rows ?? []).filter(({ msgId }) => !isDeleted(msgId));
  const messages = new Map(found.map((row) => [row.msgId, row]));
  for (const message of window ? windowMessages(window) : []) {
    const isGone = message.isDeleted || message.action !== undefined;
    const wasFound = messages.delete(message.msgId);
    // The service finds links below pictures too; edited away, they are no longer there.
    const isThere = wasFound && (tab !== "links" || linkIn(message) !== null);
    if (!isGone && (isThere || (window && belongsTo(message, tab, window, files)))) {
      messages.set(message.msgId, message);
    }
  }
  return [...messages.values()]
    .sort((a, b) => Number(b.msgId - a.msgId))
    .map((message) => {
      const id = String(message.msgId);
      return {
        message,
        poll: window?.polls.get(id) ?? content?.polls.get(id),
        todo: window?.todos.get(id) ?? content?.todos.get(id),
      };
    });
}

export const isSameItem = (a: SharedItem, b: SharedItem): boolean =>
  a.message === b.message && a.poll === b.poll && a.todo === b.todo;

export const firstFileOf = ({ fileIds }: Message, files: Files): MediaFile | undefined =>
  recordOf(files, uuidToString(fileIds[0]));

/** Whether the words or the file's name hold the query. */
export function isFound({ message, poll, todo }: SharedItem, query: string, files: Files): boolean {
  const override = { pollQuestion: poll?.question?.text, todoTitle: todo?.title?.text };
  const words = [
    lastMessagePreview(message, { files, override }),
    message.text?.text ?? "",
    firstFileOf(message, files)?.fileName ?? "",
  ];
  return words.some((text) => holdsSought(text, query));
}

/** The first web address in a message; a link with words of its own has it beside them. */
export function linkIn({ text }: Message): string | null {
  const [written] = text?.text.match(linkRun) ?? [];
  // Such marks mostly belong to the sentence.
  if (written) return written.replace(/[.,;:!?)]+$/, "");
  const named = text?.entities.flatMap(({ kind }) =>
    kind.case === "textUrl" ? (kind.value.url.match(linkRun) ?? []) : [],
  );
  return named?.[0] ?? null;
}
