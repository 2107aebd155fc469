/*
 * Gathers what `menuEntries` needs to choose the entries of a message's menu: the bubble and the
 * target as they came, plus facts read from the chat, the stores and the shell. The reads are
 * plain `get()` calls, so the result is a snapshot of the moment the menu opens.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { isUuid } from "@/schema/ids";
import { shownChat } from "@/shell/navigation/peeks";
import { searchChat } from "@/shell/requests/chats";
import { openForward } from "@/shell/requests/messages";
import type { MessageBubbleProps } from "@/shell/slots/message-bubble";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import type { ContextTarget } from "./context-target";
import type { MenuFacts } from "./menu-entries";
import { fileOfMenu } from "./run-entry";

/** What decides on the entries of a menu that opens now. */
export function menuFacts(bubble: MessageBubbleProps, target: ContextTarget): MenuFacts {
  const { chatId, timelineId } = bubble.target;
  // With no chat to show, `kind` is undefined, and the chat then counts as group-like.
  const { kind, timelineId: ownTimelineId } = shownChat(chatId) ?? {};
  return {
    bubble,
    target,
    isGroupLike: kind !== ChatKind.DIRECT && kind !== ChatKind.SAVED,
    isOfCall: !isUuid(ownTimelineId, timelineId),
    hasFile: fileOfMenu(bubble, target) !== undefined,
    offers: {
      canSearch: searchChat.isTaken.get(),
      canForward: openForward.isTaken.get(),
      hasThreads: rightPanelSlot.filling.get() !== null,
    },
  };
}
