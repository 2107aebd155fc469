export { ChatListView } from "./ChatListView";
export { ChatRowContent } from "./ChatRowContent";
export { PeerKindIcon } from "./PeerKindIcon";
export { RowBadges, RowPreview } from "./row-lines";
