/*
 * Gives the shell the panel's background work, its info tabs and the host that fills the right
 * panel slot.
 */
import type { Brings } from "@/shell/brings";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { RightPanelHost } from "./RightPanelHost";
import { prepareInfo } from "./RightPanelView";
import { watchSidePanel } from "./side-panel";
import { tabs } from "./tabs";

export const brings: Brings = {
  work: [watchSidePanel, prepareInfo],
  infoTabs: tabs,
  offers: [() => rightPanelSlot.fill(RightPanelHost)],
};
