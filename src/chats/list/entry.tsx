export { ChatListView } from "./ChatListView";
export { ChatRowContent } from "./ChatRowContent";
export { PeerKindIcon } from "./PeerKindIcon";
export { useRowCall } from "./row-call";
export { RowBadges, RowPreview, RowTime } from "./row-lines";
