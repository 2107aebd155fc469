import type { ChatRef } from "@/text/chat-names";

/** What a view of messages and its composer are opened on. */
export type ComposerTarget = ChatRef & {
  /** In a thread: the message that it belongs to. */
  readonly threadRootMsgId?: bigint;
};
