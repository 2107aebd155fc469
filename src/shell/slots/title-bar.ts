import { SlotPlace } from "./slot";

/** The list of news, below its button in the title bar. */
export const titleBarNewsSlot = new SlotPlace<{ readonly onClose: () => void }>();
