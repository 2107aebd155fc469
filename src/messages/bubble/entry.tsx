export { MessageBubble } from "./MessageBubble";
