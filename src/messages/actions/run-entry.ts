/*
 * Carries out the entry picked in a message's menu. `runEntry` builds a table of actions and calls
 * the one that was picked; they go to the bubble's callbacks, the client's timeline, the shell or
 * the clipboard. Which entries fit the message is settled earlier by `menuEntries`. `fileOfMenu`
 * also serves `menuFacts`, so `download` is offered and run by the same rule.
 */
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { ulmera } from "@/client/current-client";
import { saveMediaFile } from "@/client/files/save-media-file";
import { revealInFolder, savedPaths } from "@/client/files/saved-paths";
import { wordsRowOf } from "@/derived/messages/album";
import type { MessageRow } from "@/derived/messages/message-row";
import { quietly } from "@/lib/quietly";
import { uuidToString } from "@/schema/ids";
import { setSearchQuery } from "@/shell/navigation/navigation-state";
import { openThreadPanel } from "@/shell/navigation/right-panel";
import { setReplyQuote } from "@/shell/reply-quote";
import { searchChat } from "@/shell/requests/chats";
import { openForward } from "@/shell/requests/messages";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { lastMessagePreview } from "@/text/previews";
import { copyText } from "@/ui/copy-text";
import type { ContextTarget } from "./context-target";
import type { MenuEntry } from "./menu-entries";

/** The file under the pointer, else the message's first one. */
export function fileOfMenu(
  { row }: Pick<MessageBubbleProps, "row">,
  { mediaId }: ContextTarget,
): MediaFile | undefined {
  const { files } = ulmera().stores;
  // `||` and not `??`: an empty `mediaId` also falls back to the first file.
  return files.get(mediaId || (uuidToString(row.message.fileIds[0]) ?? ""));
}

/** The message's own words, or what it is when it has none. */
function textOf({ message }: MessageRow): string {
  return message.text?.text || lastMessagePreview(message, { files: ulmera().stores.files });
}

function saveOrShow(file: MediaFile | undefined): void {
  const fileId = uuidToString(file?.id);
  if (!file || !fileId) return;
  const path = savedPaths.get()[fileId];
  if (path) revealInFolder(path);
  else saveMediaFile(fileId, file.fileName);
}

/** Does what an entry of the menu says. */
export function runEntry(
  entry: MenuEntry,
  bubble: MessageBubbleProps,
  target: ContextTarget,
): void {
  const { row, album = [row] } = bubble;
  const { chatId, timelineId, threadRootMsgId } = bubble.target;
  const { timeline } = ulmera();
  // In an album the words can belong to another row than the one under the pointer. Quoting,
  // editing and copying text take `words`; the other actions on a message take `row`.
  const words = wordsRowOf(row, bubble.album);
  const { selection, todoItem, pollOption } = target;
  const copy = (text: string | undefined) => void copyText(text ?? "");
  // The full `Record` makes the type check fail when a new `MenuEntry` has no action.
  const actions: Record<MenuEntry, () => void> = {
    reply: () => bubble.onReply(row),
    quoteReply() {
      // Answers the row the words are in, so that the quote's `msgId` and the answered message
      // agree.
      bubble.onReply(words);
      setReplyQuote({ timelineId, threadRootMsgId, msgId: words.msgId, text: selection });
    },
    copySelected: () => copy(selection),
    searchSelected() {
      searchChat({ chatId });
      setSearchQuery(selection);
    },
    toggleTodo() {
      if (!todoItem) return;
      const { id, isDone } = todoItem;
      quietly(timeline.setTodoCompletion(timelineId, row.msgId, id, !isDone));
    },
    copyTodo: () => copy(todoItem?.text),
    copyOption: () => copy(pollOption?.text),
    // An empty list of options takes the vote back.
    retractVote: () => quietly(timeline.votePoll(timelineId, row.msgId, [])),
    copyEntity: () => copy(target.entity),
    edit: () => bubble.onEdit(words),
    // A selection of mere whitespace doesn't count; any other is copied untrimmed.
    copyText: () =>
      copy(target.selectionAnywhere.trim() ? target.selectionAnywhere : textOf(words)),
    download: () => saveOrShow(fileOfMenu(bubble, target)),
    togglePin: () => bubble.onTogglePin(row),
    forward() {
      // The whole album goes along, except for parts not sent yet: ids 5, 6 and 0 give 5 and 6.
      const msgIds = album.map(({ msgId }) => msgId).filter((msgId) => msgId > 0n);
      openForward({ timelineId, msgIds });
    },
    thread: () => openThreadPanel(chatId, row.msgId),
    toggleSelected: () => bubble.onToggleSelected(row),
    closePoll: () => quietly(timeline.closePoll(timelineId, row.msgId)),
    // `menuEntries` offers this and `cancel` only in `scheduledMode`, so `?.` mostly satisfies the
    // types.
    sendNow: () => bubble.scheduledMode?.onSendNow(row),
    cancel: () => bubble.scheduledMode?.onCancel(row),
    delete: () => bubble.onDelete(row),
  };
  actions[entry]();
}
