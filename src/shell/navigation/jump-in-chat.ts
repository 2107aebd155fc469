import { requestJump } from "./jump-request";
import { fitsBesideChat } from "./panel-room";
import { clearRightPanel } from "./right-panel";

/** Goes to a message in its chat. A panel that lies over the chat makes way first. */
export function jumpInChat(timelineId: string, msgId: bigint): void {
  if (!fitsBesideChat()) clearRightPanel();
  requestJump(msgId, timelineId);
}
