export { MessageList, type MessageListProps } from "./MessageList";
export type { FloatingEnds } from "./use-floating-ends";
