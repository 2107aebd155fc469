import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { SlotPlace } from "./slot";

/** The running call of a chat, below its row in the list. */
export const chatRowCallSlot = new SlotPlace<{ readonly row: ChatListRow }>();

/** Tells above the list that the user's account is to be deleted. */
export const accountDeletionBannerSlot = new SlotPlace<{ readonly className?: string }>();
