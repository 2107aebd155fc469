export { MessageBubble } from "./MessageBubble";
export { SelectionAccentFilter } from "./SelectionAccentFilter";
