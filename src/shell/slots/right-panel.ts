import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { SlotPlace } from "./slot";

/** What stands to the right of a chat. What leads there is only shown once there is a panel. */
export const rightPanelSlot = new SlotPlace<object>();
/** The events of a chat, among what the panel says of it. */
export const chatEventsSlot = new SlotPlace<{ readonly chatId: string }>();
/** The messages of a chat's running call, with a head of their own. */
export const callChatSlot = new SlotPlace<{
  readonly timelineId: string;
  readonly chat: Chat;
  readonly onClose: () => void;
}>();
