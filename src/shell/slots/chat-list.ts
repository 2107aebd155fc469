import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { SlotPlace } from "./slot";

/** Who is in the running call of a chat, below its row in the list. */
export const chatRowCallSlot = new SlotPlace<{
  readonly row: ChatListRow;
  /** The row is filled with the colour of the open chat. */
  readonly isSelected: boolean;
}>();
/** How long a call has been running. */
export const callElapsedSlot = new SlotPlace<{ readonly callId: string }>();

type Banner = { readonly className?: string };

/** Tells above the list that the user's account is to be deleted. */
export const accountDeletionBannerSlot = new SlotPlace<Banner>();
/** Asks above the list whether notifications may be shown. */
export const notificationPermissionBannerSlot = new SlotPlace<Banner>();
/** Offers above the list to install the app. */
export const installAppBannerSlot = new SlotPlace<Banner>();

/** What was found, in place of the list. Without it there is nothing to search with. */
export const searchPanelSlot = new SlotPlace<object>();
/** Makes new chats, above the whole column. */
export const createPeerSlot = new SlotPlace<object>();
