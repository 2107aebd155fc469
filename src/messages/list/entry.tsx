export { MessageList, type MessageListProps } from "./MessageList";
export type { FloatingEnds } from "./use-floating-ends";
export { type MessageActions, useMessageActions } from "./use-message-actions";
export { useWriting } from "./use-writing";
