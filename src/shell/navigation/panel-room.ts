import { leftColumnWidth } from "./left-width";

/** Narrower than this nobody reads a chat. */
const leastChatWidth = 360;

export const rightPanelRange = { min: 320, max: 680 };

/** How wide a panel can be with the chat beside it. */
export const roomBesideChat = (): number =>
  typeof innerWidth === "number"
    ? innerWidth - leftColumnWidth.get() - leastChatWidth
    : Number.POSITIVE_INFINITY;

/** Else a panel lies over the chat. */
export const fitsBesideChat = (): boolean => roomBesideChat() >= rightPanelRange.min;
