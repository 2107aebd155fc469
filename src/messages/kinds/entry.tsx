/*
 * Offers the components that fill the slots of a message's content. The work waits inside
 * functions, so a slot is filled when its offer is called and not when the module loads.
 */
import type { Brings } from "@/shell/brings";
import { messageContent } from "@/shell/slots/message-bubble";
import { AudioBubble } from "./AudioBubble";
import { BotComponents } from "./BotComponents";
import { LinkCard } from "./LinkCard";
import { PollBubble } from "./PollBubble";
import { TodoBubble } from "./TodoBubble";
import { WebPagePreview } from "./WebPagePreview";

export const brings: Brings = {
  offers: [
    () => messageContent.audio.fill(AudioBubble),
    () => messageContent.botControls.fill(BotComponents),
    () => messageContent.joinLink.fill(LinkCard),
    () => messageContent.poll.fill(PollBubble),
    () => messageContent.todo.fill(TodoBubble),
    () => messageContent.webPage.fill(WebPagePreview),
  ],
};
