import { useLayoutEffect, useMemo, useRef, useState } from "react";
import type { MessageViewProps } from "@/shell/slots/message-bubble";

type Actions = Pick<
  MessageViewProps,
  | "onReply"
  | "onEdit"
  | "onDelete"
  | "onTogglePin"
  | "onToggleSelected"
  | "onReactToggle"
  | "onJumpToMessage"
>;

/**
 * What all bubbles of a list share, as one object for as long as it means the same. New functions
 * for the same actions don't count: hundreds of bubbles would be drawn anew for them.
 */
export function useView(props: MessageViewProps): MessageViewProps {
  const latest = useRef<Actions>(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const [actions] = useState<Actions>(() => ({
    onReply: (row) => latest.current.onReply(row),
    onEdit: (row) => latest.current.onEdit(row),
    onDelete: (row) => latest.current.onDelete(row),
    onTogglePin: (row) => latest.current.onTogglePin(row),
    onToggleSelected: (row) => latest.current.onToggleSelected(row),
    onReactToggle: (row, emoji) => latest.current.onReactToggle(row, emoji),
    onJumpToMessage: (msgId) => latest.current.onJumpToMessage(msgId),
  }));
  const { target, caps, isSelectionMode, isWide, threadMode, pinnedMode, scheduledMode } = props;
  const { chatId, timelineId, threadRootMsgId } = target;
  return useMemo(
    () => ({
      ...actions,
      target: { chatId, timelineId, threadRootMsgId },
      caps,
      isSelectionMode,
      isWide,
      threadMode,
      pinnedMode,
      scheduledMode,
    }),
    [
      actions,
      chatId,
      timelineId,
      threadRootMsgId,
      caps,
      isSelectionMode,
      isWide,
      threadMode,
      pinnedMode,
      scheduledMode,
    ],
  );
}
