import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { SlotPlace } from "./slot";

/** The running call of a chat, below its row in the list. */
export const chatRowCallSlot = new SlotPlace<{ readonly row: ChatListRow }>();
