import "./side-list.css";
import type { MessageListProps } from "../list/entry";

const nothing = () => {};

/** What lists beside a chat leave out: they show all they have, and nothing in them is selected. */
export const sideList = {
  className: "side-list [&_.message-avatar_[data-slot=avatar]]:size-8",
  lastReadMsgId: 0n,
  isLoading: false,
  hasOlder: false,
  hasNewer: false,
  activeMessageId: null,
  isSelectionMode: false,
  selectedMessageIds: new Set<string>(),
  onLoadOlder: nothing,
  onReply: nothing,
  onEdit: nothing,
  onDelete: nothing,
  onTogglePin: nothing,
  onToggleSelected: nothing,
  onReactToggle: nothing,
  onJumpToMessage: nothing,
} satisfies Partial<MessageListProps>;
