import { SlotPlace } from "./slot";

/** The first page, in the main column while no chat is open. */
export const hubSlot = new SlotPlace<{ readonly onBack?: () => void }>();
