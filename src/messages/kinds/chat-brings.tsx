/*
 * Fills the slots of a message's content for a chat. Each offer is a function that puts one
 * component into its slot when called, so importing the module fills nothing by itself.
 */
import type { ChatBrings } from "@/shell/brings";
import { type MessageContentProps, messageContent } from "@/shell/slots/message-bubble";
import { BotComponents } from "@/widgets/bot-controls/BotComponents";
import { AudioBubble } from "./AudioBubble";
import { LinkCard } from "./LinkCard";
import { PollBubble } from "./PollBubble";
import { TodoBubble } from "./TodoBubble";
import { WebPagePreview } from "./WebPagePreview";

/**
 * Adapts the props of the slot to the widget, which takes the message and the timeline's id by
 * themselves.
 */
const BotControls = ({ row, target }: MessageContentProps) => (
  <BotComponents message={row.message} timelineId={target.timelineId} />
);

export const brings: ChatBrings = {
  offers: [
    () => messageContent.audio.fill(AudioBubble),
    () => messageContent.botControls.fill(BotControls),
    () => messageContent.joinLink.fill(LinkCard),
    () => messageContent.poll.fill(PollBubble),
    () => messageContent.todo.fill(TodoBubble),
    () => messageContent.webPage.fill(WebPagePreview),
  ],
};
