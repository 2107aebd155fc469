export { CallRoomSettings } from "./CallRoomSettings";
export { ShareCallPopover } from "./ShareCallPopover";
