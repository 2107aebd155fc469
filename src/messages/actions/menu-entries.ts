import { wordsRowOf } from "@/derived/messages/album";
import { isEditable } from "@/derived/messages/editable";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import type { ContextTarget } from "./context-target";

export type MenuEntry =
  | "reply"
  | "quoteReply"
  | "copySelected"
  | "searchSelected"
  | "toggleTodo"
  | "copyTodo"
  | "copyOption"
  | "retractVote"
  | "copyEntity"
  | "edit"
  | "copyText"
  | "download"
  | "togglePin"
  | "forward"
  | "thread"
  | "toggleSelected"
  | "closePoll"
  | "sendNow"
  | "cancel"
  | "delete";

export type MenuFacts = {
  readonly bubble: Pick<
    MessageBubbleProps,
    "row" | "album" | "caps" | "isSelectionMode" | "threadMode" | "pinnedMode" | "scheduledMode"
  >;
  readonly target: ContextTarget;
  /** Several people write or read here. */
  readonly isGroupLike: boolean;
  /** It was written in a call of the chat, where nothing has a thread and nothing is selected. */
  readonly isOfCall: boolean;
  /** The client knows one of the message's files. */
  readonly hasFile: boolean;
  /** What other screens can do now. */
  readonly offers: {
    readonly canSearch: boolean;
    readonly canForward: boolean;
    readonly hasThreads: boolean;
  };
};

/** What can be done with a message, from top to bottom. */
export function menuEntries(facts: MenuFacts): readonly MenuEntry[] {
  const { row, caps, isSelectionMode, pinnedMode, scheduledMode } = facts.bubble;
  const canDelete = row.isOwn || caps.canDeleteOthers;
  if (scheduledMode) return ["sendNow", "cancel"];
  if (pinnedMode) return chosen({ togglePin: caps.canPin, delete: canDelete });
  if (isSelectionMode) return ["toggleSelected"];
  return chosen({ ...wholeMenu(facts), delete: canDelete });
}

const chosen = (entries: Partial<Record<MenuEntry, boolean>>): readonly MenuEntry[] =>
  (Object.keys(entries) as MenuEntry[]).filter((entry) => entries[entry]);

function wholeMenu({ bubble, target, isGroupLike, isOfCall, hasFile, offers }: MenuFacts) {
  const { row, caps, threadMode = false } = bubble;
  const { selection, todoItem, pollOption, mediaId } = target;
  // What the service doesn't have yet can't be answered or passed on.
  const isSent = row.msgId > 0n;
  const canReply = caps.canSend && isSent;
  const isMain = !threadMode;
  const words = wordsRowOf(row, bubble.album);
  return {
    reply: canReply,
    quoteReply: canReply && words.msgId > 0n && selection !== "",
    copySelected: selection !== "",
    searchSelected: selection !== "" && offers.canSearch,
    toggleTodo: todoItem !== null,
    copyTodo: todoItem !== null,
    copyOption: pollOption !== null,
    retractVote: pollOption?.isChosen === true,
    copyEntity: target.entity !== "" && selection === "",
    // It is changed where new ones are written.
    edit: caps.canSend && isEditable(words),
    copyText: true,
    download: hasFile && (mediaId !== null || !target.isMediaBubble),
    togglePin: isMain && caps.canPin && isSent,
    // What happened in a chat stays there.
    forward: isMain && caps.canForward && isSent && !row.message.action && offers.canForward,
    thread: isMain && isGroupLike && !isOfCall && isSent && !target.isBigEmoji && offers.hasThreads,
    toggleSelected: isMain && !isOfCall && isSent,
    closePoll: row.isOwn && row.poll?.isClosed === false,
  } satisfies Partial<Record<MenuEntry, boolean>>;
}
