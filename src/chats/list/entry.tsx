export { ChatListView } from "./ChatListView";
export { ChatRowContent } from "./ChatRowContent";
export { GivingWay } from "./GivingWay";
export { PeerKindIcon } from "./PeerKindIcon";
export { useRowCall } from "./row-call";
export { RowBadges, RowPreview, RowTime } from "./row-lines";
