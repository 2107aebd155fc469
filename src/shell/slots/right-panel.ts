import { SlotPlace } from "./slot";

/** What stands to the right of a chat. What leads there is only shown once there is a panel. */
export const rightPanelSlot = new SlotPlace<object>();
